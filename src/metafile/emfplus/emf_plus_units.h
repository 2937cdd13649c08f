#pragma once

#include <cstdint>

#include "common/geometry.h"

namespace korvo::metafile {

// The units of EMF+ records in pixels of the device on which they were recorded.
struct EmfPlusUnitConverter {
  float resolution = 96;  // dots per inch

  // World and display units count as pixels. Throws ArgumentOutOfRangeException for an unknown
  // unit.
  float ToPixels(int unit, float value) const;
  RectangleF RectToPixels(int unit, const RectangleF& rectangle) const;
};

}  // namespace korvo::metafile
