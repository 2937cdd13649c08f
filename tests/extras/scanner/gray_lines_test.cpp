/*
 * Checks how lines are walked through a gray image and how thresholds are derived from lines,
 * rectangles and free regions. Expected numbers are worked out by hand on tiny images, and many
 * cases reach past the border, since callers may pass unclipped coordinates.
 */
#include "extras/scanner/gray_lines.h"

#include <gtest/gtest.h>

namespace korvo::scanner {
namespace {

TEST(GrayLines, WalksLinesInsideTheImage) {
  const GrayImage image({10, 10, 200, 200, 200, 10, 1, 2, 3, 4, 5, 6}, 6);
  EXPECT_EQ(GrayLines::LinePoints(image, {0, 0}, {3, 1}),
            (std::vector<Point>{{0, 0}, {1, 0}, {2, 1}, {3, 1}}));
  // Points outside the 6 by 2 image are skipped, which leaves only the end point.
  EXPECT_EQ(GrayLines::LinePoints(image, {9, 9}, {5, 1}), (std::vector<Point>{{5, 1}}));
  EXPECT_EQ(GrayLines::LineRuns(image, {0, 0}, {5, 0}, 128), (IntList{2, 3, 1}));
  // The line is extended to the image border, so the two points give just its direction. Equal
  // points count as upright and yield the whole column 2; the next case yields the whole row 1.
  EXPECT_EQ(GrayLines::LinePixels(image, {2, 0}, {2, 0}), (std::vector<uint8_t>{200, 3}));
  EXPECT_EQ(GrayLines::LinePixels(image, {0, 1}, {2, 1}), (std::vector<uint8_t>{1, 2, 3, 4, 5, 6}));
  EXPECT_TRUE(GrayLines::LineRuns(GrayImage(), {0, 0}, {5, 0}, 128).empty());
}

TEST(GrayLines, ThresholdsLieBetweenDarkAndLight) {
  GrayImage image(20, 10, 200);
  EXPECT_EQ(GrayLines::RectThreshold(image, 0, 0, 20, 10), 101);
  EXPECT_EQ(GrayLines::Threshold(GrayImage(20, 10, 0)), 2);
  EXPECT_EQ(GrayLines::Threshold(GrayImage()), 2);
  for (int y = 0; y < 10; ++y) image.SetPixel(3, y, 40);
  EXPECT_EQ(GrayLines::Threshold(image), (41 + 200) / 2);
  // One above the darkest value, 40, where the whole image gives the middle of 41 and 200, which
  // is 120.
  EXPECT_EQ(GrayLines::LineThreshold(image, {0, 4}, {5, 4}), 41);
  EXPECT_EQ(GrayLines::RectThreshold(image, 2, 0, 0, 9),
            GrayLines::LineThreshold(image, {2, 0}, {2, 9}));
  // Clipping leaves columns 0 to 3, which still include the dark column 3.
  EXPECT_EQ(GrayLines::RectThreshold(image, -5, -5, 9, 100), (41 + 200) / 2);
  // Starts right of the dark column, so the result is that of a flat image of 200.
  EXPECT_EQ(GrayLines::RectThreshold(image, 4, 0, 2000000000, 3), 101);
  EXPECT_EQ(GrayLines::RectThreshold(image, 50, 0, 5, 3), 2);
  EXPECT_EQ(GrayLines::RegionThreshold(image, CornerSet{{0, 0}, {9, 0}, {0, 9}, {9, 9}}),
            (41 + 200) / 2);
}

TEST(GrayLines, RegionsAreWhiteOutsideTheImage) {
  const GrayImage image({0, 100, 200, 50}, 2);
  const auto threshold = [&](const Rectangle& region) {
    return GrayLines::RegionThreshold(image, region);
  };
  EXPECT_EQ(threshold({0, 0, 2, 2}), 101);
  EXPECT_EQ(threshold({-9, 0, 2000000000, 2000000000}), 101);
  // A single pixel of 50 gives 2, the same value as a black or an empty image.
  EXPECT_EQ(threshold({1, 1, 1, 1}), 2);
  EXPECT_EQ(GrayLines::SampleThreshold(std::vector<uint8_t>{9, 9, 80}), 10);
}

}  // namespace
}  // namespace korvo::scanner
