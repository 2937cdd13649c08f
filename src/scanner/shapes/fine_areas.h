#pragma once

#include <vector>

#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// Where a picture shows bars, modules or letters so small that a copy half as large would lose
// them.
struct FineAreas {
  std::vector<Rectangle> areas;  // with some room around; none overlaps another
  double share = 0;              // of the picture, without what a line around it encloses
};

FineAreas FindFineAreas(const GrayImage& image);

}  // namespace korvo::scanner
