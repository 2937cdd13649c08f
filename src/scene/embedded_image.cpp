/*
 * Makes images inside metafiles pay for their pixels before they are decoded, going by the size
 * that their headers claim. The format decides how that size is read, then PayForPixels tests it
 * against the limit for one image and charges the thread's budget. MakeImageNode reads place and
 * size but charges nothing.
 */
#include "scene/embedded_image.h"

#include <algorithm>
#include <cstdlib>
#include <string>
#include <utility>

#include "common/binary_reader.h"
#include "common/errors.h"
#include "common/limits.h"
#include "raster/dib.h"
#include "scene/budget.h"

namespace korvo::scene {
namespace {

using drawing::ImageFormat;
using drawing::ImageFormatSniffer;

constexpr size_t kBmpFileHeaderSize = 14;

// Unless it is compressed, a bitmap has the bytes of all its pixels, but for the padding of the
// last row.
int64_t CountDibPixels(std::span<const uint8_t> dib) {
  BinaryReaderHelper reader(dib);
  const raster::BmpInfoHeader header = raster::DibHeaderReader::Read(reader);
  // Widened before the product, which 32 bits may not hold. The height is negative where the rows
  // run from the top down.
  const int64_t pixels = std::abs(int64_t{header.width} * header.height);
  const bool isCompressed =
      header.compression != 0 && header.compression != raster::BmpInfoHeader::kBitFields;
  // Divides first, which rounds down in favour of the file: 10,000 pixels of 24 bits need 1,250 *
  // 24 = 30,000 bytes.
  if (!isCompressed && pixels / 8 * header.bitCount > reader.Remaining()) {
    throw ArgumentException("An embedded image of " + std::to_string(pixels) + " pixels has only " +
                            std::to_string(dib.size()) + " bytes.");
  }
  return pixels;
}

int64_t CountPixels(std::span<const uint8_t> file, ImageFormat format) {
  switch (format) {
    case ImageFormat::Bmp:
      // A file shorter than this header leaves an empty span, as subspan must not start past the
      // end.
      return CountDibPixels(file.subspan(std::min(file.size(), kBmpFileHeaderSize)));
    case ImageFormat::None:
      // A bitmap may come without its file header. Other unknown bytes cost nothing.
      return ImageFormatSniffer::StartsWithDibHeader(file) ? CountDibPixels(file) : 0;
    case ImageFormat::Icon:  // does not tell its size in one place
      throw ArgumentException("An image inside a metafile cannot be an icon.");
    case ImageFormat::Emf:
    case ImageFormat::Wmf:
      return 0;  // pay for themselves
    default: {
      const drawing::ImageInfo info = ImageFormatSniffer::ReadImageInfo(file, format);
      return std::abs(int64_t{info.width} * info.height);
    }
  }
}

}  // namespace

void PayForEmbeddedImage(std::span<const uint8_t> file) {
  const ImageFormat format = ImageFormatSniffer::DetectFormat(file);
  PayForPixels(CountPixels(file, format));
}

void PayForPixels(int64_t pixels) {
  // This error leaves no mark on the budget, so a player that catches it can go on with other
  // images.
  if (pixels > limits::kMaxEmbeddedImagePixels) {
    throw ArgumentException("An embedded image of " + std::to_string(pixels) +
                            " pixels is above the limit of " +
                            std::to_string(limits::kMaxEmbeddedImagePixels) + ".");
  }
  Budget::Spend(Cost::kPixels, pixels);
}

drawing::Bitmap DecodeEmbeddedImage(std::span<const uint8_t> file) {
  PayForEmbeddedImage(file);
  return drawing::Bitmap::FromBytes(file);
}

std::shared_ptr<ImageNode> MakeImageNode(SharedBytes file) {
  // Has to be read before `file` is moved into the node.
  const drawing::ImageInfo info =
      ImageFormatSniffer::ReadImageInfo(*file, ImageFormatSniffer::DetectFormat(*file));
  return std::make_shared<ImageNode>(
      std::move(file), PointF{static_cast<float>(info.left), static_cast<float>(info.top)},
      SizeF{static_cast<float>(info.width), static_cast<float>(info.height)});
}

}  // namespace korvo::scene
