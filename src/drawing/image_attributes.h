#pragma once

#include <span>

#include "drawing/colors.h"
#include "raster/pixels.h"

namespace korvo::drawing {

// Changes the colours of a picture before it is drawn. Colours count without their alpha multiplied
// in.
struct ImageAttributesApplier {
  // Table, matrix and threshold in turn.
  static void Apply(raster::Pixels& pixels, const ColorMatrixHolder& attributes);

  // Of several pairs with the same old colour the first counts.
  static void ApplyRemapTable(raster::Pixels& pixels, std::span<const ColorRemap> table);
  static void ApplyColorMatrix(raster::Pixels& pixels, const ColorMatrix& matrix);
  // White where red, green or blue reach the threshold, else black. Nothing outside 0 to 1.
  static void ApplyThreshold(raster::Pixels& pixels, float threshold);
  // Nothing unless 0 <= opacity < 1.
  static void ApplyOpacity(raster::Pixels& pixels, float opacity);
};

}  // namespace korvo::drawing
