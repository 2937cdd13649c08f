/*
 * Applies the effects to shapes and texts in place; an image is decoded, changed and stored again
 * as PNG.
 */
#include "scene/image_effects.h"

#include "common/errors.h"
#include "raster/image_file.h"
#include "scene/budget.h"
#include "scene/embedded_image.h"

namespace korvo::scene {

void ImageEmbeddingVisitor::VisitShape(ShapeNode& shape) {
  for (const auto& effect : effects_) effect->ApplyToShape(shape);
}

void ImageEmbeddingVisitor::VisitText(TextNode& text) {
  for (const auto& effect : effects_) effect->ApplyToText(text);
}

void ImageEmbeddingVisitor::VisitImage(ImageNode& image) {
  std::vector<uint8_t> file;
  try {
    drawing::Bitmap bitmap = DecodeEmbeddedImage(*image.image);
    for (const auto& effect : effects_) effect->ApplyToImage(bitmap);
    file = raster::EncodePng(bitmap.Pixels());
  } catch (const Exception&) {
    // The catch also takes the budget's errors. This throws again after a passed limit, so that
    // the fallback stands for a broken image and does not hide the end of the budget.
    Budget::Check();
    file = drawing::ImageFormatSniffer::GetFallbackImageBytes();
  }
  image.image = std::make_shared<const std::vector<uint8_t>>(std::move(file));
}

}  // namespace korvo::scene
