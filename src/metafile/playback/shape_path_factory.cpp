/*
 * Turns the boxes, points and angles of drawing records into vector paths, without keeping any
 * state. The shapes made of an arc share small helpers: the methods with start and end points let
 * korvo::ArcFromPoints find the arc, and then differ only in whether the figure stays open, is
 * closed, or passes through the centre. The curves are built segment by segment, and the closed
 * one is the open one run over a longer list of points.
 */
#include "metafile/playback/shape_path_factory.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "common/numbers.h"

namespace korvo::metafile {
namespace {

VectorPath ToPath(PathFigure figure) {
  VectorPath path;
  path.figures.push_back(std::move(figure));
  return path;
}

PathFigure ToFigure(const ArcSegment& arc, bool closed) {
  PathFigure figure;
  figure.AddArc(arc);
  figure.isClosed = closed;
  return figure;
}

VectorPath ToPie(const ArcSegment& arc) {
  PathFigure figure = ToFigure(arc, true);
  // The centre comes after the arc. The figure thus runs along the arc and in to the centre, and
  // closing it draws the other radius, back to where the arc starts.
  figure.segments.push_back(PolylineSegment{{arc.Center()}});
  return ToPath(std::move(figure));
}

}  // namespace

VectorPath ShapePathFactory::Polygon(Points points, bool closed) {
  return ToPath({{PolylineSegment{std::move(points)}}, closed});
}

VectorPath ShapePathFactory::PolyPolygon(std::vector<Points> polygons, bool closed) {
  VectorPath path;
  for (Points& points : polygons) {
    path.figures.push_back({{PolylineSegment{std::move(points)}}, closed});
  }
  return path;
}

VectorPath ShapePathFactory::FromPoints(std::span<const PointF> points) {
  return ToPath(PathFigure::FromBeziers(points));
}

VectorPath ShapePathFactory::ArcFromPoints(ArcDirection direction, const RectangleF& box,
                                           PointF start, PointF end) {
  return ToPath(ToFigure(korvo::ArcFromPoints(direction, box, start, end), false));
}

VectorPath ShapePathFactory::PieFromPoints(ArcDirection direction, const RectangleF& box,
                                           PointF start, PointF end) {
  return ToPie(korvo::ArcFromPoints(direction, box, start, end));
}

VectorPath ShapePathFactory::ChordFromPoints(ArcDirection direction, const RectangleF& box,
                                             PointF start, PointF end) {
  return ToPath(ToFigure(korvo::ArcFromPoints(direction, box, start, end), true));
}

VectorPath ShapePathFactory::Arc(const RectangleF& box, double startAngle, double sweepAngle) {
  return ToPath(ToFigure({box, startAngle, sweepAngle}, false));
}

VectorPath ShapePathFactory::Pie(const RectangleF& box, double startAngle, double sweepAngle) {
  return ToPie({box, startAngle, sweepAngle});
}

VectorPath ShapePathFactory::Ellipse(const RectangleF& box) {
  return ToPath(ToFigure({box, 0, 360}, true));
}

VectorPath ShapePathFactory::RoundRect(const RectangleF& r, SizeF corner) {
  // The sign of the corner size is dropped and its size capped by the box, so that opposite
  // corners can't overlap: a corner of -20 x 60 in a box of 100 x 40 becomes 20 x 40. The box
  // itself must not have a negative size, which the minimum would pick.
  corner = {std::min(std::abs(corner.width), r.width), std::min(std::abs(corner.height), r.height)};
  if (corner.width == 0 || corner.height == 0) return VectorPath::FromRectangle(r);
  // The left and top edges of the ellipses on the far sides, not the edges of the box: with x = 0,
  // a width of 100 and corners 20 wide, they begin at 80.
  const float right = r.Right() - corner.width, bottom = r.Bottom() - corner.height;
  PathFigure figure;
  // Clockwise from the top of the upper right corner, each arc beginning on the side where the one
  // before ended. The straight sides are not added as segments: they join one arc to the next, and
  // closing the figure gives the last.
  figure.AddArc({{right, r.y, corner.width, corner.height}, 270, 90});
  figure.AddArc({{right, bottom, corner.width, corner.height}, 0, 90});
  figure.AddArc({{r.x, bottom, corner.width, corner.height}, 90, 90});
  figure.AddArc({{r.x, r.y, corner.width, corner.height}, 180, 90});
  figure.isClosed = true;
  return ToPath(std::move(figure));
}

VectorPath ShapePathFactory::CardinalCurve(std::span<const PointF> points, size_t first,
                                           size_t count, float tension) {
  PathFigure figure;
  for (size_t i = 0; i < count; ++i) {
    figure.segments.push_back(CardinalSegment(points, first + i, tension));
  }
  return ToPath(std::move(figure));
}

VectorPath ShapePathFactory::ClosedCardinalCurve(std::span<const PointF> points, float tension) {
  // The neighbours of the first and the last point lie at the other end.
  Points ring = {At(points, std::ssize(points) - 1)};
  ring.insert(ring.end(), points.begin(), points.end());
  ring.push_back(points[0]);
  // A single point has no second one, so it is taken again itself.
  ring.push_back(points[std::min<size_t>(1, points.size() - 1)]);
  return CardinalCurve(ring, 1, points.size(), tension);
}

CubicBezierSegment ShapePathFactory::CardinalSegment(std::span<const PointF> points, size_t index,
                                                     float tension) {
  // The tangent at each end follows the line between the two neighbours of that point, times the
  // tension, and a control point lies a third of it away. With x at 0, 30, 60, 90, index 1 and a
  // tension of 0.5, the curve goes from 30 to 60 with its control points at 40 and 50.
  const PointF from = At(points, index), to = At(points, index + 1);
  // Where the curve begins or ends there is no neighbour, and the end point itself stands in for
  // it.
  const PointF before = points[index == 0 ? 0 : index - 1];
  const PointF after = points[std::min(index + 2, points.size() - 1)];
  return {{from,
           {((to.x - before.x) * tension + 3 * from.x) / 3,
            ((to.y - before.y) * tension + 3 * from.y) / 3},
           {(3 * to.x - (after.x - from.x) * tension) / 3,
            (3 * to.y - (after.y - from.y) * tension) / 3},
           to}};
}

}  // namespace korvo::metafile
