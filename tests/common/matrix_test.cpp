/*
 * Sends sample points through affine transforms and compares where they land with values worked
 * out by hand. Results that involve roots or an inverse get a small tolerance. The last test
 * leaves matrices aside and checks where a ray meets a segment, with NaN as the answer for a miss.
 */
#include "common/matrix.h"

#include <gtest/gtest.h>

#include <cmath>

#include "common/errors.h"

namespace korvo {
namespace {

TEST(AffineMatrix, AppliesOperationsInTheOrderAsked) {
  AffineMatrix prepended;
  prepended.TranslatePrepend(10, 20);
  prepended.RotatePrepend(90);
  prepended.ScalePrepend(2, 3);
  // Scaled to (2, 3), turned to (-3, 2), moved.
  EXPECT_EQ(prepended.TransformPoint({1, 1}), (PointF{7, 22}));

  // Appended operations act in call order: (1, 1) moves to (11, 21), turns to (-21, 11) and is
  // scaled to (-42, 33).
  AffineMatrix appended;
  appended.Translate(10, 20, MatrixOrder::kAppend);
  appended.Rotate(90, MatrixOrder::kAppend);
  appended.Scale(2, 3, MatrixOrder::kAppend);
  EXPECT_EQ(appended.TransformPoint({1, 1}), (PointF{-42, 33}));

  // Appending a whole matrix puts it behind the present one, so (1, 1) first becomes (7, 22) and
  // then passes through the other; prepending swaps the two.
  AffineMatrix product = prepended;
  product.Multiply(appended, MatrixOrder::kAppend);
  EXPECT_EQ(product.TransformPoint({1, 1}), appended.TransformPoint({7, 22}));
  product = prepended;
  product.MultiplyPrepend(appended);
  EXPECT_EQ(product.TransformPoint({1, 1}), prepended.TransformPoint({-42, 33}));
}

TEST(AffineMatrix, TurnsByQuartersAndWholesExactly) {
  const struct {
    float degrees;
    PointF expected;
  } cases[] = {{0, {3, 1}},   {90, {-1, 3}},  {180, {-3, -1}}, {270, {1, -3}},
               {360, {3, 1}}, {-90, {1, -3}}, {-270, {-1, 3}}, {-180, {-3, -1}}};
  // Negative angles share the expectation of their positive twin, so -90 must land where 270 does.
  for (const auto& c : cases) {
    AffineMatrix matrix;
    matrix.RotatePrepend(c.degrees);
    EXPECT_EQ(matrix.TransformPoint({3, 1}), c.expected) << c.degrees;
  }
  AffineMatrix around;
  // (6, 5) lies one unit right of the centre, so an eighth of a turn moves it to sqrt(0.5) along
  // both axes from there.
  around.RotateAtPrepend(45, {5, 5});
  const PointF turned = around.TransformPoint({6, 5});
  EXPECT_NEAR(turned.x, 5 + std::sqrt(0.5), 1e-5);
  EXPECT_NEAR(turned.y, 5 + std::sqrt(0.5), 1e-5);
}

TEST(AffineMatrix, InvertsWhatCanBeInverted) {
  const AffineMatrix matrix{2, 1, -3, 4, 5, 6};
  const PointF back = matrix.Invert().TransformPoint(matrix.TransformPoint({7, 8}));
  EXPECT_NEAR(back.x, 7, 1e-5);
  EXPECT_NEAR(back.y, 8, 1e-5);
  // The determinant is 2 * 2 - 4 * 1 = 0, so there is no inverse. The NaN below needs its own case
  // because NaN never compares equal to zero.
  EXPECT_THROW((AffineMatrix{2, 4, 1, 2, 0, 0}).Invert(), InvalidOperationException);
  EXPECT_THROW((AffineMatrix{NAN, 0, 0, 1, 0, 0}).Invert(), InvalidOperationException);
}

TEST(AffineMatrix, MapsRectangles) {
  // Rectangles are position and size: x runs from 10 to 30 and y from 10 to 50, which gives
  // factors of 5 and 2.5.
  const AffineMatrix fit = AffineMatrix::RectToRect({10, 10, 20, 40}, {0, 0, 100, 100});
  EXPECT_EQ(fit.TransformPoint({10, 10}), (PointF{0, 0}));
  EXPECT_EQ(fit.TransformPoint({30, 50}), (PointF{100, 100}));

  // The three points are the images of the top left, top right and bottom left corners, in that
  // order.
  const PointF corners[] = {{4, 0}, {4, 2}, {0, 0}};
  const AffineMatrix turn = AffineMatrix::FromRectToParallelogram(corners, {10, 10, 2, 4});
  EXPECT_EQ(turn.TransformPoint({10, 10}), corners[0]);
  EXPECT_EQ(turn.TransformPoint({12, 10}), corners[1]);
  EXPECT_EQ(turn.TransformPoint({10, 14}), corners[2]);
  EXPECT_THROW(AffineMatrix::FromRectToParallelogram({corners, 2}, {0, 0, 1, 1}),
               ArgumentException);
}

TEST(GeometryMath, MeetsSegments) {
  EXPECT_EQ(GeometryMath::RaySegmentIntersection({0, 0}, {1, 1}, {4, 0}, {4, 8}), (PointF{4, 4}));
  // This ray points away from the segment, and the next one runs parallel to it.
  EXPECT_TRUE(std::isnan(GeometryMath::RaySegmentIntersection({0, 0}, {-1, -1}, {4, 0}, {4, 8}).x));
  EXPECT_TRUE(std::isnan(GeometryMath::RaySegmentIntersection({0, 0}, {0, 1}, {4, 0}, {4, 8}).x));
}

}  // namespace
}  // namespace korvo
