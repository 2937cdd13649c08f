#pragma once

#include <span>

#include "drawing/graphics.h"
#include "drawing/region.h"

namespace korvo::drawing {

// Also moves its origin, keeps to regions and fills rectangles. Edges are not smoothed: every pixel
// that a rectangle fills has exactly its colour.
class PaintingGraphics : public Graphics {
 public:
  using Graphics::Graphics;

  // Replaces the transform that stands, also the scaling by resolution.
  void TranslateTransform(float dx, float dy);

  // Combines the area that is drawn in, at first everything, with another one. Both are in pixels
  // of the picture, whatever the transform.
  void SetClipPath(const VectorPath& path, CombineMode mode);
  void SetClipRegion(const PolygonRegion& region, CombineMode mode);

  // Draws nothing where the width or height is negative.
  void FillRectangle(ArgbColor color, const RectangleF& rectangle);
  void FillRectangle(ArgbColor color, const Rectangle& rectangle);

  // Three points are where the picture's upper left, upper right and lower left corners go. Into
  // the bounds of four points it is scaled.
  void DrawImagePoints(const Image& image, std::span<const PointF> points);

 private:
  PolygonRegion clip_;
};

}  // namespace korvo::drawing
