/*
 * Recolours or fades a picture in place, pixel by pixel.
 */
#include "drawing/image_attributes.h"

#include <algorithm>

namespace korvo::drawing {
void ImageAttributesApplier::ApplyRemapTable(raster::Pixels& pixels,
                                             std::span<const ColorRemap> table) {
  if (table.empty()) return;
  ForEachPixel(pixels, [&](uint8_t* pixel) {
    const ArgbColor color = raster::ToArgb(pixel);
    const auto isColor = [&](const ColorRemap& pair) { return pair.from == color; };
    // Each pixel is looked up once, so a new colour is not replaced again by another pair.
    const auto found = std::find_if(table.begin(), table.end(), isColor);
    if (found != table.end()) raster::SetArgb(pixel, found->to.argb);
  });
}

void ImageAttributesApplier::ApplyOpacity(raster::Pixels& pixels, float opacity) {
  // Written as a negation so that NaN returns here too.
  if (!(opacity >= 0 && opacity < 1)) return;
  const int alpha = static_cast<int>(opacity * 255);
  ForEachPixel(pixels, [&](uint8_t* pixel) {
    // The colours contain their alpha, so all four bytes shrink together. Opacity 0.5 gives alpha
    // 127, and a byte of 200 becomes (25400 + 127) / 255 = 100.
    for (int c = 0; c < 4; ++c) pixel[c] = static_cast<uint8_t>((pixel[c] * alpha + 127) / 255);
  });
}

}  // namespace korvo::drawing
