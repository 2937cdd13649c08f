#pragma once

#include "symbology/types.h"

// Lengths in the units of the settings. Unknown units count as pixels in ToPixels and as nothing
// in the other two.
namespace korvo::generator {

float ToPixels(GraphicsUnit unit, float dpi, float value);
// Display, point and document units are taken at 0.339, 0.353 and 0.085 mm.
float ToMillimetres(GraphicsUnit unit, float dpi, float value);
float ToInches(GraphicsUnit unit, float dpi, float value);

}  // namespace korvo::generator
