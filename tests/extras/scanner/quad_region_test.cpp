/*
 * Checks the overlap test for quadrilaterals given as lists of corner points, using upright
 * squares.
 */
#include "extras/scanner/quad_region.h"

#include <gtest/gtest.h>

#include "common/errors.h"

namespace korvo::scanner {
namespace {

IntPairList Square(int x, int y, int side) {
  return {{x, y}, {x + side, y}, {x + side, y + side}, {x, y + side}};
}

TEST(QuadRegion, FindsOverlaps) {
  const IntPairList square = Square(0, 0, 100);
  EXPECT_TRUE(QuadRegion::Intersects(square, square));
  EXPECT_TRUE(QuadRegion::Intersects(square, Square(50, 60, 100)));
  // One square lies wholly inside the other and no edges cross, so both argument orders are tried.
  EXPECT_TRUE(QuadRegion::Intersects(square, Square(40, 40, 10)));
  EXPECT_TRUE(QuadRegion::Intersects(Square(40, 40, 10), square));
  EXPECT_FALSE(QuadRegion::Intersects(square, Square(500, 60, 100)));
  // A gap of a single unit already separates them.
  EXPECT_FALSE(QuadRegion::Intersects(square, Square(101, 0, 100)));
  EXPECT_THROW(QuadRegion::Intersects(square, {{1, 1}}), IndexOutOfRangeException);
}

}  // namespace
}  // namespace korvo::scanner
