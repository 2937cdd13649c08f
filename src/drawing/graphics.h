#pragma once

#include <span>

#include "common/geometry.h"
#include "drawing/colors.h"
#include "drawing/image.h"
#include "drawing/region.h"
#include "raster/canvas.h"

namespace korvo::drawing {

// Draws on a picture, which must outlive it. Edges are not smoothed: every pixel that a rectangle
// fills has exactly its colour.
class Graphics {
 public:
  // With scaleByResolution, coordinates are 1/96 inch and are scaled by the picture's resolution;
  // without, they are its pixels.
  explicit Graphics(Image& image, bool scaleByResolution = false);

  // Replaces the transform that stands, also the scaling by resolution.
  void TranslateTransform(float dx, float dy);
  raster::Canvas& Canvas() { return canvas_; }

  // Combines the area that is drawn in, at first everything, with another one. Both are in pixels
  // of the picture, whatever the transform.
  void SetClipPath(const VectorPath& path, CombineMode mode);
  void SetClipRegion(const PolygonRegion& region, CombineMode mode);

  // Gives every pixel this colour, whatever was there.
  void Clear(ArgbColor color) { canvas_.Clear(color.argb); }
  // Draws nothing where the width or height is negative.
  void FillRectangle(ArgbColor color, const RectangleF& rectangle);
  void FillRectangle(ArgbColor color, const Rectangle& rectangle);

  // Pictures are smoothed where they are scaled or turned; `source` is a part of the picture.
  void DrawImage(const Image& image, const RectangleF& target);
  void DrawImageAt(const Image& image, float x, float y);
  void DrawImageRect(const Image& image, const RectangleF& target, const RectangleF& source);
  // Three points are where the picture's upper left, upper right and lower left corners go. Into
  // the bounds of four points it is scaled.
  void DrawImagePoints(const Image& image, std::span<const PointF> points);

 private:
  raster::Canvas canvas_;
  PolygonRegion clip_;
};

}  // namespace korvo::drawing
