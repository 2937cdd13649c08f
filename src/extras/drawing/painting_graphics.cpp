/*
 * Adds clipping by regions, plain fills and pictures in parallelograms to the base graphics. The
 * clip area lives in clip_, and the canvas clip is rebuilt from it at every change. Methods that
 * need another matrix for a while save the standing one and put it back.
 */
#include "extras/drawing/painting_graphics.h"

#include <string>

#include "common/errors.h"

namespace korvo::drawing {

void PaintingGraphics::TranslateTransform(float dx, float dy) {
  Canvas().SetMatrix({1, 0, 0, 1, dx, dy});
}

void PaintingGraphics::SetClipPath(const VectorPath& path, CombineMode mode) {
  SetClipRegion(PolygonRegion(path), mode);
}

void PaintingGraphics::SetClipRegion(const PolygonRegion& region, CombineMode mode) {
  clip_.Combine(region, mode);
  const AffineMatrix standing = Canvas().Matrix();
  // clip_ is in pixels, so the clip is set under the identity matrix. The old clip is dropped
  // first, since a union may reach beyond it.
  Canvas().SetMatrix({});
  Canvas().ResetClip();
  Canvas().Clip(clip_.ToPath());
  Canvas().SetMatrix(standing);
}

void PaintingGraphics::FillRectangle(ArgbColor color, const RectangleF& rectangle) {
  if (rectangle.width < 0 || rectangle.height < 0) return;
  raster::Paint paint;
  paint.argb = color.argb;
  paint.antiAlias = false;
  Canvas().FillPath(VectorPath::FromRectangle(rectangle), paint);
}

void PaintingGraphics::FillRectangle(ArgbColor color, const Rectangle& rectangle) {
  FillRectangle(color, ToFloat(rectangle));
}

void PaintingGraphics::DrawImagePoints(const Image& image, std::span<const PointF> points) {
  if (points.size() == 4) return DrawImage(image, GeometryMath::GetBounds(points));
  if (points.size() != 3) {
    throw ArgumentException("A picture is drawn into 3 or 4 points, not " +
                            std::to_string(points.size()) + ".");
  }
  const AffineMatrix standing = Canvas().Matrix();
  // The matrix takes the picture's own rectangle to the three points, on top of the standing
  // transform, so the picture is drawn at 0, 0.
  Canvas().Concat(AffineMatrix::FromRectToParallelogram(
      points, ToFloat({0, 0, image.Width(), image.Height()})));
  DrawImageAt(image, 0, 0);
  Canvas().SetMatrix(standing);
}

}  // namespace korvo::drawing
