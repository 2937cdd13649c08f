#pragma once

#include <vector>

#include "common/geometry.h"
#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// The pixels that squares may lie around, upright, as a computer draws them with modules of one or
// two pixels: along its sides each square is even there.
std::vector<Point> FindSquareMiddles(const GrayImage& image);

// How many pixels away from such a one the sides of squares still are even, before or behind it; at
// most `most`.
int EvenReach(const GrayImage& image, Point middle, int most);

}  // namespace korvo::scanner
