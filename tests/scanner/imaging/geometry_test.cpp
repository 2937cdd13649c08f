/*
 * Checks the plane geometry that the scanner works with: lines, angles, segments, the direction of
 * bars, connected cells and bounds. Most cases compare one call with a value worked out by hand.
 * The orientation case also builds a striped image and sends all its pixels through two steps,
 * first summing contrast, then turning the sums into an angle.
 */
#include "scanner/imaging/geometry.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "common/errors.h"
#include "extras/scanner/more_geometry.h"

namespace korvo::scanner {
namespace {

constexpr double kPi = std::numbers::pi;
using namespace Geometry;

TEST(Geometry, VerticalLinesHaveASlopeToo) {
  EXPECT_EQ(LineThrough(Point{3, 5}, Point{3, 2}).slope, -1e9);
  // The intercept comes from the second point: 2 + 3 * 1e9 = 3000000002. The first would give
  // 3000000005.
  EXPECT_EQ(LineThrough(Point{3, 5}, Point{3, 2}).intercept, 3000000002);
  EXPECT_EQ(LineThrough(Point{3, 2}, Point{3, 5}).slope, 1e9);
  EXPECT_EQ(LineThrough(PointF{1, 1}, PointF{1, 1}).slope, 1e9);
  EXPECT_EQ(PerpendicularThrough(Point{1, 2}, 0).slope, 1e9);
  // The angle follows the capped slope here, so it is atan(1e9) and not exactly a quarter turn.
  EXPECT_EQ(PerpendicularThrough(Point{1, 2}, 0).angle, std::atan(1e9));
  EXPECT_EQ(LineAtAngle(Point{1, 2}, kPi / 2).slope, 1e9);
  EXPECT_DOUBLE_EQ(PerpendicularThrough(Point{1, 2}, 1.2).angle, 1.2 + kPi / 2);
  EXPECT_DOUBLE_EQ(PerpendicularAngle(0.5), 0.5 - kPi / 2);
}

TEST(Geometry, LinesMeetUnlessTheyAreParallel) {
  const LineRecord upright = LineThrough(Point{4, 0}, Point{4, 9});
  EXPECT_EQ(Intersect(upright, LineThrough(Point{9, 0}, Point{9, 9})), std::nullopt);
  // At x = 4 this line has y = 2.5 and the next one 3.5. They land on 2 and 4, as ties go to the
  // even pixel, whereas RoundPoint below takes 2.5 to 3.
  EXPECT_EQ(IntersectAtPixel(upright, LineThrough(Point{0, 1}, Point{8, 4})), (Point{4, 2}));
  EXPECT_EQ(IntersectAtPixel(upright, LineThrough(Point{0, 3}, Point{8, 4})), (Point{4, 4}));
  EXPECT_EQ(RoundPoint({-1.7f, 2.5f}), (Point{-1, 3}));
  EXPECT_NEAR(SignedDistance(Point{0, 5}, LineThrough(Point{0, 0}, Point{5, 5})), std::sqrt(12.5),
              1e-12);
}

TEST(Geometry, MeasuresAngles) {
  EXPECT_NEAR(AngleAt(Point{1, 1}, Point{5, 1}, Point{1, 9}), kPi / 2, 1e-12);
  EXPECT_TRUE(std::isnan(AngleAt(Point{1, 1}, Point{1, 1}, Point{1, 9})));
  // Lines have no direction, so angles 3 apart are only pi - 3 apart. AngleDiff below keeps
  // direction and sign, and turns -pi into pi.
  EXPECT_NEAR(AngleDifference(-1.5, 1.5), kPi - 3, 1e-12);
  EXPECT_DOUBLE_EQ(AngleUtil::AngleDiff(3, -3), 6 - 2 * kPi);
  EXPECT_DOUBLE_EQ(AngleUtil::AngleDiff(-kPi, 0), kPi);
  EXPECT_FLOAT_EQ(AngleUtil::FoldToPi(-0.5f), 2.6415927f);
  EXPECT_TRUE(IsLeftTurn({0, 0}, {5, 0}, {5, 5}));
  EXPECT_FALSE(IsLeftTurn({0, 0}, {5, 0}, {5, -5}));
}

TEST(Geometry, MergesLineAnglesAcrossTheVertical) {
  const auto merged = MergeAngles({1.5, 1}, {-1.5, 3}, 0.2);
  ASSERT_TRUE(merged);
  // As a line, -1.5 is the same as pi - 1.5, about 1.642. Averaging that with 1.5 by weight gives
  // 1.606, and taking pi away brings it back to -1.535.
  EXPECT_NEAR(merged->angle, (1.5 + 3 * (kPi - 1.5)) / 4 - kPi, 1e-12);
  EXPECT_EQ(merged->weight, 4);
  EXPECT_NEAR(MergeAngles({0.1, 1}, {-0.1, 1}, 0.3)->angle, 0, 1e-12);
  EXPECT_FALSE(MergeAngles({0.1, 1}, {-0.3, 1}, 0.3));
}

TEST(Geometry, MeasuresSegments) {
  const Segment flat(Point{0, 0}, Point{10, 0}), upright(Point{5, -5}, Point{5, 5});
  EXPECT_EQ(SegmentDistance(flat, upright), 0);
  EXPECT_NEAR(PointSegmentDistance(Point{4, 3}, flat), 3, 1e-6);
  // Past the end of the segment the nearest place is its end point (10, 0), which makes a 3-4-5
  // triangle.
  EXPECT_NEAR(PointSegmentDistance(Point{13, 4}, flat), 5, 1e-6);
  EXPECT_NEAR(PointSegmentDistance(Point{2, 7}, upright), std::sqrt(13), 1e-6);
  EXPECT_NEAR(SegmentDistance(flat, {Point{2, 3}, Point{9, 4}}), 3, 1e-6);
  // These lie 3 apart and still count as near with 0, so the last argument is no plain limit on
  // SegmentDistance.
  EXPECT_TRUE(SegmentsNear(flat, {Point{2, 3}, Point{9, 3}}, 0));
  EXPECT_FALSE(SegmentsNear(flat, {Point{20, 3}, Point{30, 3}}, 1));
}

TEST(Geometry, GoesAlongLines) {
  for (const double angle : {-1.2, 0.0, 0.7, 1.4, 2.9}) {
    const LineRecord line = LineAtAngle(Point{10, 20}, angle);
    const auto [right, left] = PointAlong(line, 5, {10, 20});
    EXPECT_GE(right.x, left.x);
    for (const PointF p : {right, left}) {
      EXPECT_NEAR(Distance(p, Point{10, 20}), 5, 1e-5);
      EXPECT_NEAR(SignedDistance(p, line), 0, 1e-5) << angle;
    }
    // The point (-50, 20) lies far to the left, so true picks the result farther from it and false
    // the nearer one.
    EXPECT_EQ(PointOnLine(line, {10, 20}, {-50, 20}, true, 5), right);
    EXPECT_EQ(PointOnLine(line, {10, 20}, {-50, 20}, false, 5), left);
  }
}

TEST(OrientationEstimator, LeansToTheStrongerNeighbour) {
  // The sums form a ring: the first has the second and the last as neighbours. Swapping those two
  // flips the sign of the angle.
  EXPECT_FLOAT_EQ(OrientationEstimator::EstimateAngle({10, 4, 2, 0}), static_cast<float>(kPi / 16));
  EXPECT_FLOAT_EQ(OrientationEstimator::EstimateAngle({10, 0, 2, 4}),
                  static_cast<float>(-kPi / 16));
  EXPECT_TRUE(std::isnan(OrientationEstimator::EstimateAngle({1, 1, 1, 1})));

  GrayImage bars(20, 20);
  std::vector<Point> points;
  for (int i = 0; i < 400; ++i) {
    bars.Row(i / 20)[i % 20] = i % 20 % 6 < 3 ? 0 : 255;
    points.push_back({i % 20, i / 20});
  }
  OrientationEstimator::Contrasts sums{};
  OrientationEstimator::AccumulateContrast(points, bars, sums);
  EXPECT_FLOAT_EQ(OrientationEstimator::EstimateAngle(sums), static_cast<float>(kPi / 2));
}

TEST(PointSetGrower, TakesWhatHangsTogether) {
  MaskGrid grid(4, 3);
  for (int y = 0; y < 3; ++y) grid.Row(y)[2] = 9;
  grid.Row(0)[0] = 1;
  std::vector<Point> found;
  // Six cells lie left of the wall of nines, but found gets just four of them, so its size can't
  // stand in for the count.
  EXPECT_EQ(PointSetGrower::Grow(grid, {{0, 0}}, &found, 1), 6);
  EXPECT_EQ(found, (std::vector<Point>{{0, 0}, {1, 0}, {0, 1}, {1, 1}}));
  EXPECT_EQ(grid.Row(1)[3], 0);
}

TEST(IntBounds, KeepTheFirstOfEqualExtremes) {
  const std::vector<Point> points{{2, 5}, {1, 5}, {4, 2}, {4, 9}};
  const IntBounds bounds(points);
  EXPECT_EQ(bounds.left, (Point{1, 5}));
  EXPECT_EQ(bounds.right, (Point{4, 2}));
  // Both ends belong to the rectangle: 4 - 1 + 1 = 4 wide and 9 - 2 + 1 = 8 high.
  EXPECT_EQ(bounds.ToRectangle(), (Rectangle{1, 2, 4, 8}));
  EXPECT_THROW(IntBounds(std::span<const Point>()), ArgumentException);
}

}  // namespace
}  // namespace korvo::scanner
