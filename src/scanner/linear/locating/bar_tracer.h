#pragma once

#include <array>

#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/vectors.h"

namespace korvo::scanner::BarTracer {

// The corners of a whole linear symbol from those of a strip across it, which go round from where
// the symbol begins. Follows the bars to both sides for as long as they look the same, and the
// outermost ones to their ends; they may be a little bent or run apart.
std::array<Point, 4> ExtendEdges(const GrayImage& image, const std::array<PointD, 4>& strip);

}  // namespace korvo::scanner::BarTracer
