#pragma once

#include <optional>

#include "common/geometry.h"
#include "common/matrix.h"
#include "common/path.h"

// Further measures of lines, curves and transformed rectangles.
namespace korvo {

// An endless line y = slope*x + intercept; a vertical one keeps its x in `intercept`.
struct Line2D {
  float slope = 0, intercept = 0;
  bool vertical = false;

  Line2D() = default;
  Line2D(PointF a, PointF b);

  // The intercept for a vertical line.
  float YAt(float x) const { return vertical ? intercept : x * slope + intercept; }
  // True on the side of the larger y, or of the larger x of a vertical line.
  bool IsAbove(PointF point) const;
  bool Contains(PointF point) const;
  // The line at a right angle through this line's point at point.x. With `check`, only where
  // the point lies on this line.
  std::optional<Line2D> PerpendicularThrough(bool check, PointF point) const;
  // The point at a distance along the line from `point`. With `check`, only where that lies on
  // this line.
  std::optional<PointF> PointAtDistance(bool check, PointF point, float distance) const;
};

struct Segment2D : Line2D {
  PointF start, end;
  float length;

  Segment2D(PointF from, PointF to);
  // (0, 0) for a distance that is not on the segment.
  PointF PointAt(float distance) const;
};

// Drops every point closer than 0.001 to the one behind it. An open line keeps two points, a closed
// one may lose all.
void RemoveNearDuplicates(PolylineSegment& line, bool closed);

namespace GeometryMath {

double CubicBezierCurvature(PointF p0, PointF p1, PointF p2, PointF p3, double t);
// The length of nine chords that end at t = 0.9: an estimate from which step widths are chosen.
double CubicBezierLength(PointF p0, PointF p1, PointF p2, PointF p3);

// The bounds of two transformed corners, upper left and lower right. They are the bounds of the
// whole transformed rectangle only where it is not turned or sheared.
RectangleF TransformVector(const AffineMatrix& matrix, const RectangleF& rectangle);

}  // namespace GeometryMath
}  // namespace korvo
