#pragma once

#include "symbology/types.h"

// Lengths in the units of the settings. Unknown units count as pixels in ToPixels and as nothing
// in the other two.
namespace korvo::generator {

struct BarcodeUnitConverter {
  static float ToPixels(GraphicsUnit unit, float dpi, float value);
  // Display, point and document units are taken at 0.339, 0.353 and 0.085 mm.
  static float ToMillimetres(GraphicsUnit unit, float dpi, float value);
  static float ToInches(GraphicsUnit unit, float dpi, float value);
};

// The whole pixels of a length. What misses one by less than a hundredth is that pixel: 0.25 mm at
// 203 dpi are 1.998 pixels, and two for everybody.
int WholePixels(float pixels);

}  // namespace korvo::generator
