/*
 * Feeds turned barcodes, a flat gray image and a hand-written mask through the direction maps and
 * the blob search built on them. Summing each of the four maps gives one strength per direction,
 * from which the dominant angle follows; the mask cells cover five pixels a side and are turned
 * back into pixel rectangles.
 */
#include "extras/scanner/direction_maps.h"

#include <gtest/gtest.h>

#include <cmath>

#include "scanner/imaging/geometry.h"
#include "tests/support/gray_image.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

TEST(DirectionMaps, TellTheAngleOfBars) {
  const auto symbol = peers::DrawZint({.height = 60}, "DIRECTIONS", 3);
  for (int degrees = 0; degrees < 180; degrees += 15) {
    const auto maps = DirectionMaps::Compute(ToImage(peers::Turn(symbol, degrees)));
    Directions sums{};
    for (int k = 0; k < 4; ++k) {
      for (const float value : maps.maps[k].Data()) sums[k] += value;
    }
    const double angle = DirectionMaps::DominantAngle(sums);
    // The angle found is a quarter turn from the drawn one. The limit of 0.14 radians is about 8
    // degrees, little more than half the 15 degree step.
    EXPECT_LT(Geometry::AngleDifference(angle, (degrees + 90) * M_PI / 180), 0.14) << degrees;
  }
  // Equal strengths favour no direction, which is told by NaN, so callers must test for it before
  // comparing angles.
  EXPECT_TRUE(std::isnan(DirectionMaps::DominantAngle({5, 5, 5, 5})));
}

TEST(DirectionMaps, TakeWhatLiesOutsideForWhite) {
  const auto maps = DirectionMaps::Compute(GrayImage(7, 5, 255 - 4));
  // Seven columns need two cells of five, the second only partly inside the image.
  ASSERT_EQ(maps.strength.Size(), (Size{2, 1}));
  // Left and right of upright edges, above and below of the others; corners count for both.
  EXPECT_EQ(maps.maps[0].Row(0)[0], 4 * 4 * 2);
  EXPECT_EQ(maps.maps[2].Row(0)[0], 3 * 4);
  EXPECT_EQ(maps.maps[2].Row(0)[1], 3 * 4);
}

TEST(BlobFinder, FindsPatchesThatTouchAtCorners) {
  DirectionMapSet set = DirectionMaps::Compute(GrayImage(33, 20, 255));
  set.mask = GrayImage({0,   255, 255, 255, 255, 255, 255,  //
                        255, 0,   0,   255, 255, 255, 255,  //
                        255, 255, 255, 255, 255, 255, 0,    //
                        255, 255, 255, 255, 0,   255, 0},
                       7);
  const auto records = BlobFinder::FindBlobs(set, {33, 20});
  ASSERT_EQ(records.size(), 3u);
  // Cells (0, 0), (1, 1) and (2, 1) join across a corner: three cells wide and two high, so 15 by
  // 10 pixels.
  EXPECT_EQ(records[0].rectangle, (Rectangle{0, 0, 15, 10}));
  // Column 6 starts at pixel 30 and would reach 35; the rectangle is cut at the image width of 33.
  EXPECT_EQ(records[1].rectangle, (Rectangle{30, 10, 3, 10}));
  EXPECT_EQ(records[2].rectangle, (Rectangle{20, 15, 5, 5}));
}

}  // namespace
}  // namespace korvo::scanner
