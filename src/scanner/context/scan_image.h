#pragma once

#include "raster/pixels.h"

namespace korvo::scanner {

// The picture that a scan starts from.
struct ScanImage {
  raster::Pixels pixels;
  float horizontalResolution = 96, verticalResolution = 96;  // dots per inch

  int Width() const { return pixels.Width(); }
  int Height() const { return pixels.Height(); }
  // Clockwise by 0, 90, 180 or 270 degrees; throws ArgumentException for other angles.
  void Rotate(int degrees);
};

}  // namespace korvo::scanner
