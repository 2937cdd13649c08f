#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "common/geometry.h"
#include "common/numbers.h"
#include "scanner/imaging/gray_image.h"

// Lines, distances and angles in an image: x to the right, y downwards, angles in radians.
namespace korvo::scanner {

// y = slope * x + intercept. A vertical line has a slope of 1e9 or -1e9.
struct LineRecord {
  double slope = 0;
  double angle = 0;
  double intercept = 0;
};

namespace Geometry {

// A point with whole or fractional coordinates.
struct AnyPoint : BasicPoint<double> {
  template <typename T>
  AnyPoint(BasicPoint<T> p)
      : BasicPoint<double>{static_cast<double>(p.x), static_cast<double>(p.y)} {}
};

inline PointF ToPointF(AnyPoint p) { return {static_cast<float>(p.x), static_cast<float>(p.y)}; }
// Adds a half and drops the fraction.
inline Point RoundPoint(PointF p) { return {ToInt(p.x + 0.5f), ToInt(p.y + 0.5f)}; }

double Distance(AnyPoint a, AnyPoint b);

LineRecord LineThrough(AnyPoint a, AnyPoint b);
LineRecord LineAtAngle(AnyPoint p, double angle);
// Across `angle`; the line's own angle is not folded and may pass pi / 2.
LineRecord PerpendicularThrough(AnyPoint p, double angle);

// Between two lines, 0 to pi / 2.
double AngleDifference(double a, double b);
// None for parallel lines.
std::optional<PointF> Intersect(const LineRecord& a, const LineRecord& b);

struct Segment {
  Segment(AnyPoint a, AnyPoint b) : first(a), second(b) {}
  AnyPoint first, second;
};
double PointSegmentDistance(AnyPoint p, const Segment& segment);
double SegmentDistance(const Segment& a, const Segment& b);

// Where a row enters and leaves the area between some corners, which go round. It crosses that.
std::pair<double, double> CrossArea(std::span<const Point> corners, int y);

}  // namespace Geometry

}  // namespace korvo::scanner
