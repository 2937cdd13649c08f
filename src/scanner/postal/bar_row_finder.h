#pragma once

#include <vector>

#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/oriented_box.h"

namespace korvo::scanner {

// Some bars at equal distances that a straight line through the image met.
struct BarRowSeed {
  static constexpr int kBars = 6;
  PointD first, last;  // in the middle of the outer two
};

// Seeds on all lines at an angle of so many degrees, `spacing` pixels apart. Dark pixels are 0.
std::vector<BarRowSeed> FindBarRowSeeds(const GrayImage& binary, double degrees, int spacing);

}  // namespace korvo::scanner
