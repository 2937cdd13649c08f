/*
 * Checks the plane geometry helpers: lines and their perpendiculars, points along a segment,
 * curves, turned rectangles and the thinning of polylines. Points closer than about a thousandth
 * count as equal, and the samples with 0.0005 lie just within that.
 */
#include "extras/lines.h"

#include <gtest/gtest.h>

namespace korvo {
namespace {

TEST(Line2D, FindsPointsAndPerpendiculars) {
  const Line2D upright({0, 0}, {0.0005f, 5}), flat({0, 2}, {9, 2}), slanted({0, 1}, {2, 5});
  EXPECT_TRUE(upright.vertical);
  // An upright line has no above, so the side with larger x counts as such.
  EXPECT_TRUE(upright.IsAbove({1, 0}));
  // The slanted line is y = 2x + 1, so it passes x = 1 at y = 3.
  EXPECT_TRUE(slanted.IsAbove({1, 3.5f}));
  EXPECT_FALSE(slanted.IsAbove({1, 2.5f}));

  // With true the point must lie on the line, and (1, 4) doesn't.
  EXPECT_FALSE(slanted.PerpendicularThrough(true, {1, 4}));
  const Line2D right = *slanted.PerpendicularThrough(true, {1, 3});
  EXPECT_FLOAT_EQ(right.slope, -0.5f);
  EXPECT_FLOAT_EQ(right.YAt(1), 3);
  EXPECT_TRUE(flat.PerpendicularThrough(true, {4, 2})->vertical);
  EXPECT_EQ(upright.PerpendicularThrough(false, {7, 3})->YAt(100), 3);
}

TEST(Segment2D, WalksFromStartToEndInEveryDirection) {
  // Each end is 5 away, so 2.5 is halfway.
  for (const PointF end : {PointF{3, 4}, {-3, 4}, {3, -4}, {-3, -4}, {0, 5}, {0, -5}, {-5, 0}}) {
    const PointF point = Segment2D({10, 10}, {10 + end.x, 10 + end.y}).PointAt(2.5f);
    EXPECT_NEAR(point.x, 10 + end.x / 2, 1e-4) << end.x << ", " << end.y;
    EXPECT_NEAR(point.y, 10 + end.y / 2, 1e-4) << end.x << ", " << end.y;
  }
  // Past the end of the segment the result is the zero point.
  EXPECT_EQ(Segment2D({1, 1}, {4, 5}).PointAt(6), PointF());
}

TEST(GeometryMath, MeasuresCurvesAndTurnedRectangles) {
  EXPECT_NEAR(GeometryMath::CubicBezierLength({0, 0}, {10 / 3.f, 0}, {20 / 3.f, 0}, {10, 0}), 9,
              1e-4);
  // A quarter of the unit circle has the curvature 1.
  EXPECT_NEAR(GeometryMath::CubicBezierCurvature({1, 0}, {1, .5523f}, {.5523f, 1}, {0, 1}, 0.5), 1,
              0.02);
  // x becomes 14 - y and y becomes 2x - 20; the corners change places, yet the size comes out
  // positive.
  EXPECT_EQ(GeometryMath::TransformVector({0, 2, -1, 0, 14, -20}, {10, 10, 2, 4}),
            (RectangleF{0, 0, 4, 4}));
}

TEST(PolylineSegment, DropsPointsThatNearlyCoincide) {
  PolylineSegment open{{{0, 0}, {0.0005f, 0}, {5, 0}, {9, 0}, {9, 0.0005f}}};
  RemoveNearDuplicates(open, false);
  // Of two close points the later one stays.
  EXPECT_EQ(open.points, (std::vector<PointF>{{0.0005f, 0}, {5, 0}, {9, 0.0005f}}));

  PolylineSegment same{{{1, 1}, {1, 1}, {1, 1}}};
  RemoveNearDuplicates(same, false);
  // An open line keeps two points even if they coincide, a closed one may vanish.
  EXPECT_EQ(same.points.size(), 2u);
  RemoveNearDuplicates(same, true);
  EXPECT_TRUE(same.points.empty());

  PolylineSegment ring{{{0, 0}, {5, 0}, {5, 5}, {0, 0}}};
  RemoveNearDuplicates(ring, true);
  EXPECT_EQ(ring.points.size(), 3u);
}

}  // namespace
}  // namespace korvo
