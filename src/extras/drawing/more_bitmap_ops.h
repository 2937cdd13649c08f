#pragma once

#include "drawing/image.h"

// Further ways to scale pictures.
namespace korvo::drawing::BitmapOps {

// The signs of width and height do not count; with a side of 0 the picture stays as it is.
raster::Pixels Resize(raster::Pixels pixels, int width, int height);
// Draws a part of a picture into a part of another, scaled to fit and mirrored where asked.
// Fractions of pixels are dropped from both rectangles.
void DrawOnto(const Bitmap& picture, Bitmap& target, bool flipX, bool flipY,
              const RectangleF& source, const RectangleF& destination);

}  // namespace korvo::drawing::BitmapOps
