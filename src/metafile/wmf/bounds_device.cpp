/*
 * Reduces what is drawn to a few points, moves them into device units and joins their box to the
 * bounds so far. Shapes go through AddPoints, which takes the transform and the pen from the
 * current state, while texts call Add themselves with a matrix of their own.
 */
#include "metafile/wmf/bounds_device.h"

#include "metafile/playback/shape_path_factory.h"

namespace korvo::metafile {

void BoundsDevice::DrawArc(const RectangleF& box, PointF start, PointF end) {
  AddArc(
      ShapePathFactory::ArcFromPoints(State().GetArcDirectionCode(), Normalized(box), start, end));
}

void BoundsDevice::DrawChord(const RectangleF& box, PointF start, PointF end) {
  // The chord is a straight line between two points of the arc and can't leave the arc's bounds. A
  // pie needs its own path, since the centre may lie outside them.
  DrawArc(box, start, end);
}

void BoundsDevice::DrawPie(const RectangleF& box, PointF start, PointF end) {
  AddArc(
      ShapePathFactory::PieFromPoints(State().GetArcDirectionCode(), Normalized(box), start, end));
}

void BoundsDevice::DrawRegion(std::span<const RectangleF> region, scene::SharedPen,
                              scene::SharedBrush) {
  for (const RectangleF& rectangle : region) AddRect(rectangle);
}

void BoundsDevice::AddArc(const VectorPath& path) { AddRect(PathBoundsVisitor::Measure(path)); }

void BoundsDevice::AddRect(const RectangleF& r) {
  AddPoints({r.Location(), {r.Right(), r.Bottom()}});
}

void BoundsDevice::AddPointArrays(const std::vector<Points>& arrays) {
  for (const Points& points : arrays) AddPoints(points);
}

void BoundsDevice::AddPoints(Points points) {
  const scene::SharedPen pen = State().GetPen();
  Add(State().GetTransform(), std::move(points), pen ? pen->width / 2 : 0);
}

void BoundsDevice::Add(const AffineMatrix& transform, Points points, float halfWidth) {
  // Without points there is no box to join, and the bounds stay as they are.
  if (points.empty()) return;
  for (PointF& point : points) point = transform.TransformPoint(point);
  const RectangleF box = GeometryMath::GetBounds(points);
  // The pen is added after the transform, on all four sides: a width of 4 makes the box 4 wider
  // and 4 higher.
  const RectangleF wide = {box.x - halfWidth, box.y - halfWidth, box.width + 2 * halfWidth,
                           box.height + 2 * halfWidth};
  // The first box is taken as it is. Joined to an empty one at the origin, it would stretch the
  // bounds to there.
  bounds_ = bounds_ ? Union(*bounds_, wide) : wide;
}

void BoundsDevice::DrawText(const TextRun& run) {
  if (run.text.empty()) return;
  const SizeF measured = State().MeasureText(run.text);
  SizeF total = {measured.width, 0};
  if (run.advances) {
    // Given advances replace the measured width altogether. What they add up to downwards makes
    // the box higher.
    total = {};
    for (const PointF& advance : *run.advances) total = total + SizeF{advance.x, advance.y};
  }
  const PointF reference = State().PlaceText(run.reference, total);
  // The baseline is at 0, so the top is negative: an ascent of 12 and a height of 15 give -12 to
  // 3.
  const float top = -State().GetFont()->GetMeasurer().Ascent();
  const float bottom = top + measured.height + total.height;
  // All four corners are passed, so that the box still holds the text where the matrix turns it.
  Add(State().TextMatrix(run.graphicsMode, reference, total.width, run.scale),
      {{0, top}, {total.width, top}, {0, bottom}, {total.width, bottom}}, 0);
}

}  // namespace korvo::metafile
