#pragma once

#include <algorithm>
#include <array>

#include "scanner/context/decode_result.h"
#include "scanner/imaging/geometry.h"
#include "scanner/imaging/perspective.h"

namespace korvo::scanner {

inline std::array<Point, 4> RoundCorners(const PointQuad& corners) {
  std::array<Point, 4> rounded;
  std::ranges::transform(corners, rounded.begin(), Geometry::RoundPoint);
  return rounded;
}

// Of the square with so many modules a side in the middle of a symbol, or around it, counted from
// the symbol's first corner.
inline PointQuad MiddleSquare(int symbolSize, int side) {
  const float first = static_cast<float>(symbolSize - side) / 2, last = first + side;
  return {PointF{first, first}, {last, first}, {last, last}, {first, last}};
}

// Whether a place belongs to the symbol with these corners.
inline bool IsInside(PointF place, const PointQuad& corners) {
  return PolygonMath::PointInPolygon(Geometry::RoundPoint(place), RoundCorners(corners));
}

}  // namespace korvo::scanner
