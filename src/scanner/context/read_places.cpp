/*
 * Tells whether a point lies in a symbol that was read, through a grid of squares 64 pixels wide.
 * Add() copies an outline into each square that its bounding box reaches, so Contains() tests only
 * the outlines of the one square that holds the point.
 */
#include "scanner/context/read_places.h"

#include <algorithm>

#include "scanner/context/decode_result.h"

namespace korvo::scanner {
namespace {

// What lies far beyond any image shares the outermost squares.
int SquareOf(int coordinate) {
  constexpr int kSide = 64, kFarthest = 1024 * kSide;  // pixels
  // Clamping comes first, so negative places fall into square 0; 130 falls into square 2.
  return std::clamp(coordinate, 0, kFarthest) / kSide;
}
// Squares are never negative, so the column stays within the low 32 bits and can't disturb the
// row.
int64_t Key(int column, int row) { return int64_t{row} << 32 | column; }

}  // namespace

void ReadPlaces::Add(std::span<const Point> outline) {
  if (outline.empty()) return;
  const auto [left, right] = std::ranges::minmax(outline, {}, &Point::x);
  const auto [top, bottom] = std::ranges::minmax(outline, {}, &Point::y);
  for (int row = SquareOf(top.y); row <= SquareOf(bottom.y); ++row) {
    for (int column = SquareOf(left.x); column <= SquareOf(right.x); ++column) {
      squares_[Key(column, row)].emplace_back(outline.begin(), outline.end());
    }
  }
}

bool ReadPlaces::Contains(Point place) const {
  const auto near = squares_.find(Key(SquareOf(place.x), SquareOf(place.y)));
  return near != squares_.end() &&
         std::ranges::any_of(near->second, [place](const std::vector<Point>& outline) {
           return PolygonMath::PointInPolygon(place, outline);
         });
}

}  // namespace korvo::scanner
