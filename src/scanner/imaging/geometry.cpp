/*
 * Works out distances and crossings from lines given by slope and intercept. Distances between
 * segments rest on those from a point to a segment, which drop a perpendicular and intersect it
 * with the segment's line. As lines have no ends, Holds then tells whether a crossing lies within
 * a segment. Vertical lines get a huge finite slope, so the same formulas serve them.
 */
#include "scanner/imaging/geometry.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <numbers>

namespace korvo::scanner {
namespace {

constexpr double kPi = std::numbers::pi;
constexpr double kVertical = 1e9;  // the slope that stands for a vertical line
constexpr double kFar = 1e9;       // farther than any two points of an image

}  // namespace

namespace Geometry {
namespace {

// Whether `p`, which lies on the segment's line, lies on the segment too.
bool Holds(const Segment& segment, AnyPoint p) {
  const double length = Distance(segment.first, segment.second);
  // Beyond one end, a point is farther from the other end than the segment is long.
  return length >= Distance(segment.first, p) && length >= Distance(segment.second, p);
}

bool Cross(const Segment& a, const Segment& b) {
  const auto p = Intersect(LineThrough(a.first, a.second), LineThrough(b.first, b.second));
  return p && Holds(a, *p) && Holds(b, *p);
}

}  // namespace

double Distance(AnyPoint a, AnyPoint b) {
  const double dx = a.x - b.x, dy = a.y - b.y;
  return std::sqrt(dx * dx + dy * dy);
}

LineRecord LineThrough(AnyPoint a, AnyPoint b) {
  // The sign of a vertical slope follows the direction from `a` to `b`; two equal points count as
  // vertical, too.
  const double slope = a.x != b.x ? (b.y - a.y) / (b.x - a.x) : a.y > b.y ? -kVertical : kVertical;
  return {slope, std::atan(slope), b.y - slope * b.x};
}

LineRecord LineAtAngle(AnyPoint p, double angle) {
  // Across a horizontal line the angle is exactly this. Its tangent would be far steeper than
  // kVertical.
  if (angle == kPi / 2) return {kVertical, std::atan(kVertical), p.y - p.x * kVertical};
  return {std::tan(angle), angle, p.y - p.x * std::tan(angle)};
}

LineRecord PerpendicularThrough(AnyPoint p, double angle) {
  return LineAtAngle(p, angle + kPi / 2);
}

// Lines have no direction, so half turns drop out: 3.1 and 0.1 differ by about 0.14, not 3.
double AngleDifference(double a, double b) { return std::abs(std::remainder(a - b, kPi)); }

std::optional<PointF> Intersect(const LineRecord& a, const LineRecord& b) {
  const double difference = b.slope - a.slope;
  // A line has no crossing with itself either.
  if (difference == 0) return std::nullopt;
  return PointF{static_cast<float>((a.intercept - b.intercept) / difference),
                static_cast<float>((b.slope * a.intercept - a.slope * b.intercept) / difference)};
}

double PointSegmentDistance(AnyPoint p, const Segment& segment) {
  const LineRecord line = LineThrough(segment.first, segment.second);
  const auto foot = Intersect(line, PerpendicularThrough(p, line.angle));
  // For a segment from (0, 0) to (4, 0), the point (2, 3) has its foot within, 3 away. That of (7,
  // 4) is outside, so the nearer end counts, 5 away.
  if (foot && Holds(segment, *foot)) return Distance(p, *foot);
  return std::min({kFar, Distance(p, segment.first), Distance(p, segment.second)});
}

double SegmentDistance(const Segment& a, const Segment& b) {
  if (Cross(a, b)) return 0;
  // Unless segments cross, an end of one of them is among their closest points.
  return std::min({PointSegmentDistance(a.first, b), PointSegmentDistance(a.second, b),
                   PointSegmentDistance(b.first, a), PointSegmentDistance(b.second, a)});
}

std::pair<double, double> CrossArea(std::span<const Point> corners, int y) {
  double left = std::numeric_limits<double>::max(), right = std::numeric_limits<double>::lowest();
  for (size_t i = 0; i < corners.size(); ++i) {
    const Point a = corners[i], b = corners[(i + 1) % corners.size()];
    if (std::min(a.y, b.y) > y || std::max(a.y, b.y) < y) continue;
    // A level edge would divide by zero. It lies on the row as a whole, so both its ends count
    // below.
    const double share = a.y == b.y ? 0 : double(y - a.y) / (b.y - a.y);
    const double x = a.x + share * (b.x - a.x);
    left = std::min({left, x, a.y == b.y ? double(b.x) : x});
    right = std::max({right, x, a.y == b.y ? double(b.x) : x});
  }
  // Only the outermost crossings: gaps in a hollow shape are included. For corners (0, 0), (8, 4),
  // (0, 4), row 2 gives 0 and 4.
  return {left, right};
}

}  // namespace Geometry

}  // namespace korvo::scanner
