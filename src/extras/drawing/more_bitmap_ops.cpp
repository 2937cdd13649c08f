/*
 * Scales pictures, either into a new pixel buffer or from a part of one bitmap onto a part of
 * another, with mirroring expressed as negative sizes.
 */
#include "extras/drawing/more_bitmap_ops.h"

#include <cmath>
#include <cstdlib>
#include <utility>

#include "raster/canvas.h"

namespace korvo::drawing {

raster::Pixels BitmapOps::Resize(raster::Pixels pixels, int width, int height) {
  const Rectangle whole{0, 0, pixels.Width(), pixels.Height()};
  // Widened before std::abs, because the lowest int has no positive counterpart in 32 bits.
  const int64_t newWidth = std::abs(int64_t{width}), newHeight = std::abs(int64_t{height});
  if (newWidth == 0 || newHeight == 0) return pixels;
  if (newWidth == whole.width && newHeight == whole.height) return pixels;
  // Checked while still 64 bits wide, before the casts and the allocation.
  raster::CheckImageSize(newWidth, newHeight);
  raster::Pixels resized(static_cast<int>(newWidth), static_cast<int>(newHeight));
  DrawScaled(pixels, whole, resized, {0, 0, resized.Width(), resized.Height()});
  return resized;
}

void BitmapOps::DrawOnto(const Bitmap& picture, Bitmap& target, bool flipX, bool flipY,
                         const RectangleF& source, const RectangleF& destination) {
  const auto truncate = [](const RectangleF& r) {
    return RectangleF{std::trunc(r.x), std::trunc(r.y), std::trunc(r.width), std::trunc(r.height)};
  };
  RectangleF to = truncate(destination);
  // The box 10 to 40 becomes x = 40 with width -30: the same area, run through from right to left.
  if (flipX) to = {to.Right(), to.y, -to.width, to.height};
  if (flipY) to = {to.x, to.Bottom(), to.width, -to.height};
  raster::Canvas(target.Pixels()).DrawPixels(picture.Pixels(), truncate(source), to, false);
}

}  // namespace korvo::drawing
