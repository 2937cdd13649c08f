/*
 * Checks image operations on tiny images whose results can be worked out by hand: cutting,
 * turning, resizing, contrast, neighbours, lines and pattern distances. Numbered makes images
 * whose values tell the place a pixel came from, so a wrong row or column shows at once. Where an
 * operation has a slower equivalent, noise is sent through both and the results must be identical.
 */
#include "scanner/imaging/gray_image_ops.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <numeric>
#include <random>

#include "common/errors.h"
#include "extras/scanner/integral_image.h"
#include "extras/scanner/more_gray_image_ops.h"

namespace korvo::scanner {
namespace {

using Bytes = std::vector<uint8_t>;

// Each pixel is 10 * y + x.
GrayImage Numbered(int width, int height) {
  // A value of 12 means row 1, column 2. This holds up to 10 columns; wider images would repeat
  // values.
  GrayImage image(width, height);
  for (int i = 0; i < width * height; ++i)
    image.Data()[i] = static_cast<uint8_t>(i / width * 10 + i % width);
  return image;
}

TEST(GrayImageOps, CutsAndTurnsImages) {
  const GrayImage image = Numbered(3, 2);
  EXPECT_EQ(GrayImageOps::Crop(image, {0, 0, 3, 2}), image);
  EXPECT_EQ(GrayImageOps::Crop(image, {1, 1, 2, 1}), GrayImage({11, 12}, 2));
  // A rectangle without height is valid and gives an empty image, while a negative width below
  // throws.
  EXPECT_TRUE(GrayImageOps::Crop(image, {1, 1, 2, 0}).IsEmpty());
  for (const Rectangle& outside :
       {Rectangle{0, 0, 4, 1}, Rectangle{-1, 0, 2, 1}, Rectangle{0, 1, 1, 2},
        Rectangle{2, 0, -1, 1}, Rectangle{2, 0, 2147483647, 1}}) {
    EXPECT_THROW(GrayImageOps::Crop(image, outside), ArgumentException);
  }
  EXPECT_EQ(GrayImageOps::ClampRect(Numbered(10, 10), {-5, -5, 20, 20}), (Rectangle{0, 0, 10, 10}));
  EXPECT_EQ(GrayImageOps::RotateQuarterLeft(image), GrayImage({2, 12, 1, 11, 0, 10}, 2));
  EXPECT_EQ(GrayImageOps::Pad(GrayImage(1, 1, 5), 1, 9), GrayImage({9, 9, 9, 9, 5, 9, 9, 9, 9}, 3));

  const double quarter = std::numbers::pi / 2;
  // The point names the source pixel that lands at the top left. Here (2, 0), the upper right
  // corner, comes first, as in a turn to the left. With true and (0, 1) the image turns to the
  // right.
  EXPECT_EQ(GrayImageOps::Rotate(image, {2, 3}, 99, false, {2, 0}, quarter),
            GrayImageOps::RotateQuarterLeft(image));
  EXPECT_EQ(GrayImageOps::Rotate(image, {2, 3}, 99, true, {0, 1}, quarter),
            GrayImage({10, 0, 11, 1, 12, 2}, 2));
  // Starting at column 1 without turning, the row runs out after 1 and 2, and the fill value 99
  // takes the rest.
  EXPECT_EQ(GrayImageOps::Rotate(image, {4, 1}, 99, true, {1, 0}, 0), GrayImage({1, 2, 99, 99}, 4));
}

TEST(GrayImageOps, ChangesTheSize) {
  const GrayImage image = Numbered(5, 5);
  // The first block is (0 + 1 + 10 + 11) / 4 = 5.5, cut to 5. Five pixels make three blocks, and
  // those at the edge average only what they have: 4 and 14 give 9.
  EXPECT_EQ(GrayImageOps::BlockMean(image, 2), GrayImage({5, 7, 9, 25, 27, 29, 40, 42, 44}, 3));
  EXPECT_EQ(GrayImageOps::Subsample(image, 2), GrayImage({0, 2, 4, 20, 22, 24, 40, 42, 44}, 3));
  // Places are cut down to whole pixels: column 1 of 2 comes from 2.5, so 2, and rows 1 and 2 of 3
  // come from 1 and 3.
  EXPECT_EQ(GrayImageOps::ResizeNearest(image, 2, 3), GrayImage({0, 2, 10, 12, 30, 32}, 2));
  // Even at the same size this is no copy: the second pixel is taken halfway between the first
  // two.
  EXPECT_EQ(GrayImageOps::ResizeBilinear(GrayImage({0, 100, 100, 200}, 2), 2, 2),
            GrayImage({0, 50, 50, 100}, 2));
  EXPECT_EQ(GrayImageOps::ResizeBilinear(GrayImage(7, 9, 200), 31, 20), GrayImage(31, 20, 200));
  // Each new pixel weighs its nearest source pixel by 3/4 in each direction. The second in the
  // second row is (9 * 0 + 3 * 100 + 3 * 40 + 200) / 16 = 38.75, rounded to 39.
  EXPECT_EQ(GrayImageOps::Enlarge(GrayImage({0, 100, 40, 200}, 2)),
            GrayImage({0, 25, 75, 100, 10, 39, 96, 125, 30, 66, 139, 175, 40, 80, 160, 200}, 4));
  // The nines at both ends of the middle row stay, though they have fives above and below: pixels
  // on the border aren't filled.
  EXPECT_EQ(GrayImageOps::FillGaps(GrayImage({5, 5, 5, 5, 9, 9, 9, 9, 5, 5, 9, 5}, 4)),
            GrayImage({5, 5, 5, 5, 9, 5, 5, 9, 5, 5, 9, 5}, 4));
  std::mt19937 random(1);
  for (const Size size : {Size{31, 17}, Size{4, 6}, Size{2, 2}}) {
    GrayImage noise(size.width, size.height);
    for (uint8_t& pixel : noise.Data()) pixel = static_cast<uint8_t>(random());
    // The combined operation has to match the two steps exactly, for odd sizes and for images that
    // are all border as well.
    EXPECT_EQ(GrayImageOps::FillAndHalve(noise),
              GrayImageOps::BlockMean(GrayImageOps::FillGaps(noise), 2));
    const IntegralImage table(static_cast<const Raster<uint8_t>&>(noise));
    const GrayImage smooth = GrayImageOps::BoxMean(noise, 1);
    for (int y = 0; y < size.height; ++y) {
      for (int x = 0; x < size.width; ++x) {
        // Halves round up, unlike in BlockMean, and windows at the border divide by the pixels
        // they really cover.
        ASSERT_EQ(smooth.Row(y)[x], std::floor(table.Mean(x, y, 1) + 0.5f)) << x << "," << y;
      }
    }
  }
  GrayImage dot(5, 5, 100), sharpened = dot;
  dot.Row(2)[2] = 120;
  sharpened.Row(2)[2] = 160;
  EXPECT_EQ(GrayImageOps::Sharpen(dot), sharpened);
  EXPECT_EQ(GrayImageOps::BoxMean(GrayImage({0, 10, 40}, 3), 1), GrayImage({5, 17, 25}, 3));
}

TEST(GrayImageOps, StretchesContrast) {
  const GrayImage flat(4, 4, 77), image({100, 110, 120, 150}, 2);
  EXPECT_EQ(GrayImageOps::ContrastStretch(flat, 0.03f), flat);
  // The range of 50 is spread over 255, so 110 becomes 10 * 255 / 50 = 51. A flat image has no
  // range and stays as it is.
  EXPECT_EQ(GrayImageOps::ContrastStretch(image, 0.03f), GrayImage({0, 51, 102, 255}, 2));
  EXPECT_EQ(GrayImageOps::StretchFloat(FloatImage(image), 1024, 0.03f),
            GrayImage({0, 50, 101, 255}, 2));
  EXPECT_EQ(GrayImageOps::StretchFloat(FloatImage(flat), 1024, 0.03f), flat);
  EXPECT_EQ(GrayImageOps::NormalizeFloat(FloatImage(image)).second, 50);
  EXPECT_THROW(GrayImageOps::NormalizeFloat(FloatImage()), IndexOutOfRangeException);
  FloatImage extremes(3, 1);
  // Converting such floats straight to a byte is undefined in C++, so they have to be caught
  // first: too low and not-a-number become 0, too high becomes 255.
  extremes.Row(0)[0] = -1e9f, extremes.Row(0)[1] = 1e9f, extremes.Row(0)[2] = 0.0f / 0.0f;
  EXPECT_EQ(GrayImageOps::FloatToGray(extremes), GrayImage({0, 255, 0}, 3));
}

TEST(GrayImageOps, LooksAtNeighbours) {
  const GrayImage corner({0, 0, 9, 0, 9, 0, 0, 9, 9}, 3);
  // The middle pixel has five dark neighbours out of eight. That is more than 4, so it turns dark,
  // but not more than 5, so the next call changes nothing.
  EXPECT_EQ(GrayImageOps::DarkNeighbourCounts(corner, 4).GetPixel(1, 1), 0);
  EXPECT_EQ(GrayImageOps::DarkNeighbourCounts(corner, 5), corner);
  EXPECT_EQ(GrayImageOps::CrossMedian(Numbered(3, 3), 1, 1), 11);
  EXPECT_EQ(GrayImageOps::CrossMedian(Numbered(3, 3), 0, 0), 0);
  EXPECT_EQ(GrayImageOps::RowTransitions(Numbered(3, 3)), (std::vector<int>{30, 30, 30}));
  // Each entry sums the steps to the next column over all rows: 5 + 0, then 5 + 9. The last column
  // has no next one and repeats the entry before it.
  EXPECT_EQ(GrayImageOps::ColumnTransitions(GrayImage({0, 5, 0, 0, 0, 9}, 3)),
            (std::vector<int>{5, 14, 14}));
  // Rows 5 to 14 are asked for but only 5 to 9 exist, which leaves 2 * 5 pixels.
  const GrayHistogram histogram = GrayImageOps::RectHistogram(Numbered(10, 10), {5, 5, 2, 10});
  EXPECT_EQ(std::accumulate(histogram.begin(), histogram.end(), 0), 10);
}

TEST(GrayImageOps, SamplesLines) {
  EXPECT_EQ(GrayImageOps::LineProfile(Numbered(3, 3), {-1, 0}, {3, 0}, 99),
            GrayImage({99, 0, 1, 2, 99}, 5));
  // The longer side sets the number of points: 2 steps and the start make 3.
  EXPECT_EQ(GrayImageOps::LinePoints({0, 0}, {-2, 1}).size(), 3u);
  EXPECT_THROW(GrayImageOps::LinePoints({0, 0}, {2147483647, 1}), ArgumentOutOfRangeException);
}

TEST(GrayImageOps, ComparesPatterns) {
  EXPECT_EQ(GrayImageOps::BitDistance(0, -1), 32);
  // The bytes differ in 1 and 8 bits. The third byte has no partner and isn't counted.
  EXPECT_EQ(GrayImageOps::BitDistanceBytes(Bytes{1, 255}, Bytes{0, 0, 9}), 9);
  EXPECT_EQ(GrayImageOps::HammingDistance(Bytes{1, 2}, Bytes{1, 3, 9}), 1);
  EXPECT_EQ(GrayImageOps::CountDifferent(Bytes{1}, Bytes{2}, 0), 0);
  EXPECT_THROW(GrayImageOps::CountDifferent(Bytes{1}, Bytes{2}, 2), IndexOutOfRangeException);
  EXPECT_EQ(GrayImageOps::MatchCount(Bytes{1, 2, 3}, Bytes{1, 0, 3}, 2), 0);
  const struct {
    Bytes a, b;
    int distance;
  } edits[] = {
      {{1, 2, 3}, {1, 3}, 1}, {{}, {7, 7}, 2}, {{7, 7}, {}, 2}, {{1, 2, 3, 4}, {2, 3, 5, 4}, 2}};
  for (const auto& c : edits) EXPECT_EQ(GrayImageOps::EditDistance(c.a, c.b), c.distance);
}

}  // namespace
}  // namespace korvo::scanner
