#include "extras/scanner/result_corners.h"

#include <algorithm>
#include <cmath>

#include "common/numbers.h"

namespace korvo::scanner {
namespace {

// Least and greatest coordinates, both ends included.
struct Extent {
  Point least, greatest;
};

Extent ExtentOf(std::span<const Point> points) {
  Extent extent{points[0], points[0]};
  for (const Point p : points) {
    extent.least = {std::min(extent.least.x, p.x), std::min(extent.least.y, p.y)};
    extent.greatest = {std::max(extent.greatest.x, p.x), std::max(extent.greatest.y, p.y)};
  }
  return extent;
}

bool OnOneRow(std::span<const Point> points) {
  return std::all_of(points.begin(), points.end(), [&](Point p) { return p.y == points[0].y; });
}

// Whether the four values make two pairs, each equal within one pixel.
bool Paired(int a, int b, int c, int d) {
  const auto close = [](int p, int q) { return std::abs(static_cast<int64_t>(p) - q) <= 1; };
  return (close(a, b) && close(c, d)) || (close(a, c) && close(b, d)) ||
         (close(a, d) && close(b, c));
}

}  // namespace

namespace ResultCorners {

bool OverlapsAlongAxis(const DecodeResult& result, const DecodeResult& other) {
  const Rectangle a = result.BoundingBox(), b = other.BoundingBox();
  const bool alongX = other.points.size() < 2 || OnOneRow(std::span(other.points).subspan(1));
  return alongX ? std::max(a.x, b.x) < std::min(a.Right(), b.Right())
                : std::max(a.y, b.y) < std::min(a.Bottom(), b.Bottom());
}

void UniteAlignedBox(DecodeResult& result, const DecodeResult& other) {
  if (result.lineNumber >= 0 || other.lineNumber >= 0) return;
  if (result.points.size() < 4 || other.points.size() < 4) return;
  const auto& q = other.points;
  if (!Paired(q[0].x, q[1].x, q[2].x, q[3].x) || !Paired(q[0].y, q[1].y, q[2].y, q[3].y)) return;

  const Extent theirs = ExtentOf(std::span(q).first(4));
  if (theirs.least.x < 0 || theirs.least.y < 0) return;
  const Extent ours = ExtentOf(std::span(result.points).first(4));
  const int left = std::min(ours.least.x, theirs.least.x);
  const int top = std::min(ours.least.y, theirs.least.y);
  const int right = std::max(ours.greatest.x, theirs.greatest.x);
  const int bottom = std::max(ours.greatest.y, theirs.greatest.y);
  result.points = {{left, top}, {right, top}, {right, bottom}, {left, bottom}};
}

void AdoptCornersIfDegenerate(DecodeResult& result, const DecodeResult& other) {
  if (result.points.size() < 4 || other.points.size() < 4) return;
  if (!OnOneRow(std::span(result.points).first(4)) || OnOneRow(std::span(other.points).first(4)))
    return;
  std::copy_n(other.points.begin(), 4, result.points.begin());
}

void SetCornersFromRect(DecodeResult& result, Point origin, float width, float height) {
  if (!(height > 0)) return;
  const int right = ToInt(origin.x + width), bottom = ToInt(origin.y + height);
  result.points.resize(std::max<size_t>(result.points.size(), 4));
  result.points[0] = origin;
  result.points[1] = {right, origin.y};
  result.points[2] = {right, bottom};
  result.points[3] = {origin.x, bottom};
}

}  // namespace ResultCorners

namespace PolygonMath {

double Area(std::span<const Point> polygon) {
  const size_t count = polygon.size();
  if (count < 3) return 0;
  double doubled = 0;
  for (size_t i = 0; i < count; ++i) {
    const double before = polygon[(i + count - 1) % count].x, after = polygon[(i + 1) % count].x;
    doubled += polygon[i].y * (before - after);
  }
  return std::abs(doubled / 2);
}

bool AnyVertexInside(const DecodeResult& a, const DecodeResult& b) {
  return std::any_of(b.points.begin(), b.points.end(),
                     [&](Point p) { return PointInPolygon(p, a.points); });
}

double BoxOverlapArea(const DecodeResult& a, const DecodeResult& b) {
  const Point a0 = At(a.points, 0), a2 = At(a.points, 2), b0 = At(b.points, 0),
              b2 = At(b.points, 2);
  if (b0.x >= a2.x || b0.y >= a2.y) return 0;
  const auto area = [](int left, int right, int top, int bottom) {
    if (right <= left || bottom <= top) return 0.0;
    return (static_cast<double>(right) - left) * (static_cast<double>(bottom) - top);
  };
  const bool taller = b0.y < a0.y && b2.y > a2.y;
  if (taller && a0.x < b0.x && b2.x < a2.x) return area(b0.x, b2.x, a0.y, a2.y);
  if (taller && b0.x < a0.x && b2.x > a2.x) return area(a0.x, a2.x, a0.y, a2.y);
  return area(b0.x, a2.x, b0.y, a2.y);
}

}  // namespace PolygonMath
}  // namespace korvo::scanner
