#pragma once

#include "common/geometry.h"
#include "drawing/colors.h"
#include "drawing/image.h"
#include "raster/canvas.h"

namespace korvo::drawing {

// Draws on a picture, which must outlive it.
class Graphics {
 public:
  // With scaleByResolution, coordinates are 1/96 inch and are scaled by the picture's resolution;
  // without, they are its pixels.
  explicit Graphics(Image& image, bool scaleByResolution = false);

  raster::Canvas& Canvas() { return canvas_; }

  // Gives every pixel this colour, whatever was there.
  void Clear(ArgbColor color) { canvas_.Clear(color.argb); }

  // Pictures are smoothed where they are scaled or turned; `source` is a part of the picture.
  void DrawImage(const Image& image, const RectangleF& target);
  void DrawImageAt(const Image& image, float x, float y);
  void DrawImageRect(const Image& image, const RectangleF& target, const RectangleF& source);

 private:
  raster::Canvas canvas_;
};

}  // namespace korvo::drawing
