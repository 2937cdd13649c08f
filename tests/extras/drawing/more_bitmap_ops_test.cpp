/*
 * Checks resizing and mirrored drawing; each column has its own color, so its origin can be read
 * from the result.
 */
#include "extras/drawing/more_bitmap_ops.h"

#include <gtest/gtest.h>

namespace korvo::drawing {
namespace {

TEST(BitmapOps, ScalesAndMirrors) {
  Bitmap bitmap(4, 2);
  for (int y = 0; y < 2; ++y) {
    for (int x = 0; x < 4; ++x) raster::SetArgb(bitmap.Pixels().Row(y) + 4 * x, 0xFF000000 | x);
  }
  // A negative width counts as 50, and a zero keeps the old size.
  EXPECT_EQ(BitmapOps::Resize(bitmap.Pixels().Clone(), -50, 20).Size(), (Size{50, 20}));
  EXPECT_EQ(BitmapOps::Resize(bitmap.Pixels().Clone(), 0, 20).Size(), (Size{4, 2}));

  Bitmap target(6, 4);
  BitmapOps::DrawOnto(bitmap, target, true, false, {1, 0, 3, 2}, {2.9f, 1, 3, 2});
  // Source columns 1 to 3 arrive reversed, starting at 2.9 cut to 2.
  const uint32_t row[] = {0, 0, 0xFF000003, 0xFF000002, 0xFF000001, 0};
  for (int x = 0; x < 6; ++x) EXPECT_EQ(target.GetPixel(x, 1), row[x]) << x;
  EXPECT_EQ(target.GetPixel(2, 0), 0u);
  EXPECT_EQ(target.GetPixel(2, 3), 0u);
}

}  // namespace
}  // namespace korvo::drawing
