#pragma once

#include <span>
#include <vector>

#include "common/path.h"

namespace korvo::metafile {

// The paths of the shapes that records draw. Angles are in degrees.
struct ShapePathFactory {
  using Points = std::vector<PointF>;

  static VectorPath Polygon(Points points, bool closed);
  // One figure for each list.
  static VectorPath PolyPolygon(std::vector<Points> polygons, bool closed);
  // Bézier curves: 1 + 3k points.
  static VectorPath FromPoints(std::span<const PointF> points);

  // From the direction of one point, seen from the middle of the box, to that of the other.
  static VectorPath ArcFromPoints(ArcDirection direction, const RectangleF& box, PointF start,
                                  PointF end);
  static VectorPath PieFromPoints(ArcDirection direction, const RectangleF& box, PointF start,
                                  PointF end);
  static VectorPath ChordFromPoints(ArcDirection direction, const RectangleF& box, PointF start,
                                    PointF end);
  static VectorPath Arc(const RectangleF& box, double startAngle, double sweepAngle);
  static VectorPath Pie(const RectangleF& box, double startAngle, double sweepAngle);
  static VectorPath Ellipse(const RectangleF& box);
  // `corner` is the size of the whole ellipse of which each corner shows a quarter.
  static VectorPath RoundRect(const RectangleF& rectangle, SizeF corner);

  // Cardinal splines: curves through the points, straight lines with a tension of 0. The open one
  // has `count` segments, from points[first] on.
  static VectorPath CardinalCurve(std::span<const PointF> points, size_t first, size_t count,
                                  float tension);
  static VectorPath ClosedCardinalCurve(std::span<const PointF> points, float tension);
  static CubicBezierSegment CardinalSegment(std::span<const PointF> points, size_t index,
                                            float tension);
};

}  // namespace korvo::metafile
