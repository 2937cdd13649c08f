/*
 * Computes with lines, segments, polylines and cubic curves. A line is stored as slope and
 * intercept or, when its two points differ by less than kNear in x, as vertical, and the line
 * methods treat the two forms apart. A segment adds its ends and length, and turns a distance from
 * its start into a signed distance along its line.
 */
#include "extras/lines.h"

#include <cmath>

namespace korvo {
namespace {

constexpr float kNear = 0.001f;

bool AreNear(PointF a, PointF b) { return GeometryMath::Distance(a, b) < kNear; }

}  // namespace

Line2D::Line2D(PointF a, PointF b) : vertical(std::abs(b.x - a.x) < kNear) {
  if (!vertical) slope = (a.y - b.y) / (a.x - b.x);
  intercept = vertical ? a.x : a.y - a.x * slope;
}

bool Line2D::IsAbove(PointF p) const { return vertical ? p.x > intercept : p.y > YAt(p.x); }

bool Line2D::Contains(PointF p) const {
  return vertical ? std::abs(intercept - p.x) < kNear : std::abs(p.y - YAt(p.x)) < 0.01f;
}

std::optional<Line2D> Line2D::PerpendicularThrough(bool check, PointF p) const {
  if (check && std::abs(vertical ? intercept - p.x : p.y - YAt(p.x)) >= kNear) return {};
  Line2D result;
  if (vertical) {
    result.intercept = p.y;
  } else if (slope == 0) {
    result.vertical = true;
    result.intercept = p.x;
  } else {
    result.slope = -1 / slope;
    // This is the y at p.x plus p.x / slope. For y = 2x + 1 at x = 2 the slope becomes -0.5 and
    // the intercept 6, and both lines pass through (2, 5).
    result.intercept = (slope + 1 / slope) * p.x + intercept;
  }
  return result;
}

std::optional<PointF> Line2D::PointAtDistance(bool check, PointF p, float distance) const {
  if (check && !Contains(p)) return {};
  if (vertical) return PointF{p.x, p.y + distance};
  // With the sign flipped, a positive distance leads to a larger y on a falling line too: with
  // slope -1, a distance of 1 goes from (0, 0) to about (-0.71, 0.71).
  if (slope < 0) distance = -distance;
  const float angle = std::atan(slope);
  return PointF{p.x + std::cos(angle) * distance, p.y + std::sin(angle) * distance};
}

Segment2D::Segment2D(PointF from, PointF to)
    : Line2D(from, to), start(from), end(to), length(GeometryMath::Distance(from, to)) {}

PointF Segment2D::PointAt(float distance) const {
  if (distance < 0 || distance > length) return {};
  if (distance == 0) return start;
  if (std::abs(length - distance) < kNear) return end;
  // PointAtDistance counts towards larger y, or larger x on a level line, so a segment that runs
  // the other way needs a negative distance.
  const bool against = vertical ? start.y > end.y : slope >= 0 ? end.x < start.x : start.x < end.x;
  return *PointAtDistance(false, start, against ? -distance : distance);
}

// Compacts in place: kept never passes i, so the points still to be compared are unchanged. With
// three equal points on an open line, the first goes because 0 + 3 - 0 > 2, the second stays
// because 0 + 3 - 1 is only 2, and the last is added after the loop.
void RemoveNearDuplicates(PolylineSegment& line, bool closed) {
  std::vector<PointF>& points = line.points;
  const size_t count = points.size();
  size_t kept = 0;
  for (size_t i = 0; i + 1 < count; ++i) {
    const bool removable = closed || kept + count - i > 2;
    if (!removable || !AreNear(points[i], points[i + 1])) points[kept++] = points[i];
  }
  if (count == 0) return;
  const PointF last = points[count - 1];
  // On a closed line the last point also neighbours the first kept one. If none was kept, it is
  // compared with itself and dropped, which leaves the line empty.
  const bool drop = closed && AreNear(last, kept > 0 ? points[0] : last);
  if (!drop) points[kept++] = last;
  points.resize(kept);
}

namespace GeometryMath {

double CubicBezierCurvature(PointF p0, PointF p1, PointF p2, PointF p3, double t) {
  const double u = 1 - t;
  const auto first = [&](double a, double b, double c, double d) {
    return 3 * u * u * (b - a) + 6 * u * t * (c - b) + 3 * t * t * (d - c);
  };
  const auto second = [&](double a, double b, double c, double d) {
    return 6 * u * (c - 2 * b + a) + 6 * t * (d - 2 * c + b);
  };
  const double x1 = first(p0.x, p1.x, p2.x, p3.x), y1 = first(p0.y, p1.y, p2.y, p3.y);
  const double x2 = second(p0.x, p1.x, p2.x, p3.x), y2 = second(p0.y, p1.y, p2.y, p3.y);
  return std::abs(x1 * y2 - y1 * x2) / std::pow(x1 * x1 + y1 * y1, 1.5);
}

double CubicBezierLength(PointF p0, PointF p1, PointF p2, PointF p3) {
  double length = 0;
  PointF last = p0;
  for (int i = 1; i <= 9; ++i) {
    const PointF next = CubicBezierPoint(p0, p1, p2, p3, i * 0.1);
    length += Distance(last, next);
    last = next;
  }
  return length;
}

RectangleF TransformVector(const AffineMatrix& matrix, const RectangleF& r) {
  const PointF corners[] = {matrix.TransformPoint({r.x, r.y}),
                            matrix.TransformPoint({r.Right(), r.Bottom()})};
  return GetBounds(corners);
}

}  // namespace GeometryMath
}  // namespace korvo
