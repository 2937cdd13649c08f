#pragma once

#include <cstdint>
#include <cstdlib>

#include "common/geometry.h"

namespace korvo::scanner {

// Calls visit(Point) for every pixel of the straight line from `a` to `b`, both included.
template <typename Visit>
void WalkLine(Point a, Point b, Visit visit) {
  const int64_t dx = std::abs(static_cast<int64_t>(b.x) - a.x);
  const int64_t dy = std::abs(static_cast<int64_t>(b.y) - a.y);
  const int stepX = a.x < b.x ? 1 : -1, stepY = a.y < b.y ? 1 : -1;
  int64_t error = dx - dy;
  while (a != b) {
    visit(a);
    const int64_t twice = 2 * error;
    if (twice > -dy) {
      error -= dy;
      a.x += stepX;
    }
    if (twice < dx) {
      error += dx;
      a.y += stepY;
    }
  }
  visit(b);
}

}  // namespace korvo::scanner
