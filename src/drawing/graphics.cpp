#include "drawing/graphics.h"

#include <string>

#include "common/errors.h"

namespace korvo::drawing {

namespace {

RectangleF Bounds(const Image& image) { return ToFloat({0, 0, image.Width(), image.Height()}); }

}  // namespace

Graphics::Graphics(Image& image, bool scaleByResolution) : canvas_(image.Pixels()) {
  if (!scaleByResolution) return;
  canvas_.SetMatrix(
      {image.GetHorizontalResolution() / 96, 0, 0, image.GetVerticalResolution() / 96, 0, 0});
}

void Graphics::TranslateTransform(float dx, float dy) { canvas_.SetMatrix({1, 0, 0, 1, dx, dy}); }

void Graphics::SetClipPath(const VectorPath& path, CombineMode mode) {
  SetClipRegion(PolygonRegion(path), mode);
}

void Graphics::SetClipRegion(const PolygonRegion& region, CombineMode mode) {
  clip_.Combine(region, mode);
  const AffineMatrix standing = canvas_.Matrix();
  canvas_.SetMatrix({});
  canvas_.ResetClip();
  canvas_.Clip(clip_.ToPath());
  canvas_.SetMatrix(standing);
}

void Graphics::FillRectangle(ArgbColor color, const RectangleF& rectangle) {
  if (rectangle.width < 0 || rectangle.height < 0) return;
  raster::Paint paint;
  paint.argb = color.argb;
  paint.antiAlias = false;
  canvas_.FillRectangle(rectangle, paint);
}

void Graphics::FillRectangle(ArgbColor color, const Rectangle& rectangle) {
  FillRectangle(color, ToFloat(rectangle));
}

void Graphics::DrawImage(const Image& image, const RectangleF& target) {
  DrawImageRect(image, target, Bounds(image));
}

void Graphics::DrawImageAt(const Image& image, float x, float y) {
  DrawImage(image, {x, y, Bounds(image).width, Bounds(image).height});
}

void Graphics::DrawImageRect(const Image& image, const RectangleF& target,
                             const RectangleF& source) {
  canvas_.DrawPixels(image.Pixels(), source, target, false);
}

void Graphics::DrawImagePoints(const Image& image, std::span<const PointF> points) {
  if (points.size() == 4) return DrawImage(image, GeometryMath::GetBounds(points));
  if (points.size() != 3) {
    throw ArgumentException("A picture is drawn into 3 or 4 points, not " +
                            std::to_string(points.size()) + ".");
  }
  const AffineMatrix standing = canvas_.Matrix();
  canvas_.Concat(AffineMatrix::FromRectToParallelogram(points, Bounds(image)));
  DrawImageAt(image, 0, 0);
  canvas_.SetMatrix(standing);
}

}  // namespace korvo::drawing
