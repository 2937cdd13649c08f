#pragma once

#include <span>

#include "drawing/colors.h"
#include "raster/pixels.h"

namespace korvo::drawing {

// Calls change(pixel) for all pixels in turn, each with its four bytes.
template <typename Change>
void ForEachPixel(raster::Pixels& pixels, Change change) {
  for (int y = 0; y < pixels.Height(); ++y) {
    uint8_t* pixel = pixels.Row(y);
    for (int x = 0; x < pixels.Width(); ++x, pixel += 4) change(pixel);
  }
}

// Changes the colours of a picture before it is drawn. Colours count without their alpha multiplied
// in.
struct ImageAttributesApplier {
  // Of several pairs with the same old colour the first counts.
  static void ApplyRemapTable(raster::Pixels& pixels, std::span<const ColorRemap> table);
  // Nothing unless 0 <= opacity < 1.
  static void ApplyOpacity(raster::Pixels& pixels, float opacity);
};

}  // namespace korvo::drawing
