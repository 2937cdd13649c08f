#include "scene/embedded_image.h"

#include "common/errors.h"
#include "common/limits.h"
#include "scene/budget.h"

namespace korvo::scene {

drawing::Bitmap DecodeEmbeddedImage(std::span<const uint8_t> file) {
  const drawing::ImageFormat format = drawing::ImageFormatSniffer::DetectFormat(file);
  const drawing::ImageInfo info = drawing::ImageFormatSniffer::ReadImageInfo(file, format);
  const int64_t pixels = int64_t{info.width} * info.height;
  if (pixels > limits::kMaxEmbeddedImagePixels) {
    throw ArgumentException("An embedded image of " + std::to_string(pixels) +
                            " pixels is above the limit of " +
                            std::to_string(limits::kMaxEmbeddedImagePixels) + ".");
  }
  Budget::Spend(Cost::kPixels, pixels);
  return drawing::Bitmap::FromBytes(file);
}

}  // namespace korvo::scene
