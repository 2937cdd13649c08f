/*
 * Runs the line segment detector on a drawn rectangle, a matrix symbol and images without lines.
 * The rectangle is turned about the page centre, so the length, direction and distance from the
 * middle of its sides are known for every angle and can be compared with each segment found.
 * Blurring beforehand softens the hard pixel edges.
 */
#include "extras/scanner/line_segment_detector.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

FloatImage ToImage(const peers::GrayPicture& picture) {
  return FloatImage(GrayImage(picture.pixels, picture.width));
}

double SegmentLength(const LsdRectangle& r) { return std::hypot(r.x2 - r.x1, r.y2 - r.y1); }

TEST(LineSegmentDetector, FindsTheFourSidesOfATurnedRectangle) {
  peers::GrayPicture page(240, 200, 220);
  peers::Paste(page, peers::GrayPicture(120, 60, 30), 60, 70);
  for (const double degrees : {0.0, 12.0, 45.0, 77.0, 90.0, 160.0}) {
    const auto image = peers::Blur(peers::Turn(page, degrees), 0.8);
    int sides = 0;
    for (const LsdRectangle& r : LineSegmentDetector::Detect(ToImage(image))) {
      // The page's own corners count for nothing.
      if (std::hypot(r.centerX - image.width / 2.0, r.centerY - image.height / 2.0) > 65) continue;
      // The sides have their centres 30 or 60 pixels from the middle, so the limit of 65 lets
      // through both kinds.
      ++sides;
      const double length = SegmentLength(r);
      // 90 is halfway between the side lengths of 60 and 120.
      const bool isLong = length > 90;
      EXPECT_NEAR(length, isLong ? 120 : 60, 4) << degrees;
      // A line's direction repeats after half a turn.
      const double off = std::remainder(r.theta * 180 / M_PI - degrees - (isLong ? 0 : 90), 180);
      // remainder maps into -90 to 90, so a direction of 179.5 against an expected 0 counts as
      // -0.5 and passes.
      EXPECT_NEAR(off, 0, 1) << degrees;
      // The darker side lies at the same distance from the middle all around.
      const double distance =
          std::abs((r.x1 - image.width / 2.0) * r.dy - (r.y1 - image.height / 2.0) * r.dx);
      // The cross product of an end point's offset and the unit direction is the distance of the
      // line from the middle: half of 60 for long sides, half of 120 for short ones.
      EXPECT_NEAR(distance, isLong ? 30 : 60, 1) << degrees;
    }
    // An exact count also catches a side that was broken into two segments.
    EXPECT_EQ(sides, 4) << degrees;
  }
}

TEST(LineSegmentDetector, FindsTheSolidBordersOfADataMatrix) {
  // A square one.
  const auto symbol = peers::DrawZint({.symbology = 71, .option3 = 100}, "LINES 12345678", 6, 5);
  const auto image = peers::Blur(peers::Turn(symbol, 20), 1);
  int borders = 0;
  for (const LsdRectangle& r : LineSegmentDetector::Detect(ToImage(image))) {
    // The 60 equals 2 * 5 * 6, from the last two arguments of DrawZint, and leaves the width of
    // the symbol itself.
    if (SegmentLength(r) > 0.9 * (symbol.width - 60)) ++borders;
  }
  EXPECT_GE(borders, 2);
}

TEST(LineSegmentDetector, SeesNothingInNoiseAndFlatImages) {
  std::mt19937 random(1);
  FloatImage noise(300, 300);
  for (float& value : noise.Data()) value = static_cast<float>(random() % 256);
  EXPECT_LE(LineSegmentDetector::Detect(noise).size(), 1u);
  EXPECT_TRUE(LineSegmentDetector::Detect(FloatImage(50, 50, 90)).empty());
  // A single column has no horizontal neighbours to form a gradient from, and still must give an
  // empty result.
  EXPECT_TRUE(LineSegmentDetector::Detect(FloatImage(1, 300, 90)).empty());
  EXPECT_TRUE(LineSegmentDetector::Detect(FloatImage()).empty());
}

}  // namespace
}  // namespace korvo::scanner
