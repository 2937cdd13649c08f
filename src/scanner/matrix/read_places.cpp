/*
 * Remembers the outlines of symbols in a grid of squares, so that a query tests only the outlines
 * filed under the square its place falls into.
 */
#include "scanner/matrix/read_places.h"

#include <algorithm>
#include <cmath>

#include "common/numbers.h"
#include "scanner/matrix/corners.h"

namespace korvo::scanner {
namespace {

int SquareOf(float coordinate) {
  constexpr float kSide = 64;  // pixels
  // Rounds down rather than towards zero: -10 belongs to square -1, not to 0.
  return ToInt(std::floor(coordinate / kSide));
}
// The unsigned cast keeps a negative column from overwriting the row's bits.
int64_t Key(int column, int row) { return int64_t{row} << 32 | static_cast<uint32_t>(column); }

}  // namespace

// Files a copy under each square that the bounding box touches, so a lookup needs just one.
void ReadPlaces::Add(const PointQuad& corners) {
  const auto [left, right] = std::ranges::minmax(corners, {}, &PointF::x);
  const auto [top, bottom] = std::ranges::minmax(corners, {}, &PointF::y);
  for (int row = SquareOf(top.y); row <= SquareOf(bottom.y); ++row) {
    for (int column = SquareOf(left.x); column <= SquareOf(right.x); ++column) {
      squares_[Key(column, row)].push_back(corners);
    }
  }
}

bool ReadPlaces::Contains(PointF place) const {
  const auto near = squares_.find(Key(SquareOf(place.x), SquareOf(place.y)));
  return near != squares_.end() &&
         std::ranges::any_of(near->second, [&](const PointQuad& c) { return IsInside(place, c); });
}

}  // namespace korvo::scanner
