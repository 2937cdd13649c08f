/*
 * Compares fast window filters and thresholds with slow, direct calculations on the same pixels.
 * Noise supplies repeatable images, and VisitWindow walks a window cut off at the borders, from
 * which Mean and the expected extremes are taken. The threshold cases then check hand-made
 * histograms, the formulas pixel by pixel, and bars on unevenly lit paper. A fast filter must
 * therefore treat borders just as VisitWindow does.
 */
#include "scanner/imaging/gray_filters.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "extras/scanner/integral_image.h"
#include "extras/scanner/more_gray_filters.h"
#include "scanner/imaging/min_max_filter.h"
#include "scanner/imaging/window_sums.h"

namespace korvo::scanner {
namespace {

// The cast keeps the low eight bits of each number. The standard fixes the sequence of mt19937, so
// a seed gives the same image everywhere.
GrayImage Noise(int width, int height, int seed = 1) {
  std::mt19937 random(seed);
  GrayImage image(width, height);
  for (uint8_t& pixel : image.Data()) pixel = static_cast<uint8_t>(random());
  return image;
}

// Calls visit(value) for every pixel of the window around (x, y) that lies in the image.
template <typename T, typename Visit>
int VisitWindow(const Raster<T>& image, int x, int y, int radius, Visit visit) {
  // Counts only the pixels inside the image: radius 1 at a corner of a large image gives 4, not 9.
  // A window wholly outside gives 0.
  int count = 0;
  for (int row = std::max(y - radius, 0); row <= std::min(y + radius, image.Height() - 1); ++row) {
    for (int column = std::max(x - radius, 0); column <= std::min(x + radius, image.Width() - 1);
         ++column, ++count) {
      visit(image.Row(row)[column]);
    }
  }
  return count;
}

template <typename T>
double Mean(const Raster<T>& image, int x, int y, int radius) {
  double sum = 0;
  // The condition runs first and fills sum, so the division sees the finished total. The second
  // walk only counts. An empty window has mean 0 instead of dividing by zero.
  return VisitWindow(image, x, y, radius, [&](T value) { sum += value; }) == 0
             ? 0
             : sum / VisitWindow(image, x, y, radius, [](T) {});
}

// A single pixel, one column and one row are the shapes where a window hits the border on both
// sides at once.
const std::initializer_list<Size> kSizes = {{1, 1}, {1, 7}, {7, 1}, {20, 13}, {37, 24}};

TEST(MinMaxFilter, FindsTheExtremesOfEveryWindow) {
  for (const auto& [width, height] : kSizes) {
    const GrayImage image = Noise(width, height);
    // Windows are full widths, so 11 reaches 5 pixels to each side. The 61 is wider than any image
    // here and reaches past both edges around the middle.
    for (const int window : {1, 3, 5, 11, 61}) {
      const MinMaxFilter filter(image, window);
      for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
          int low = 255, high = 0;
          VisitWindow(image, x, y, window / 2, [&](int value) {
            low = std::min(low, value);
            high = std::max(high, value);
          });
          ASSERT_EQ(filter.minimum.Row(y)[x], low) << window << " at " << x << "," << y;
          ASSERT_EQ(filter.maximum.Row(y)[x], high) << window << " at " << x << "," << y;
        }
      }
    }
  }
}

TEST(WindowSums, AgreeWithTheSummedAreaTableAndTheDefinition) {
  for (const auto& [width, height] : kSizes) {
    const GrayImage image = Noise(width, height);
    const FloatImage floats(image);
    // Radius 0 is the pixel alone, and 50 covers the whole of every image from every pixel.
    for (const int radius : {0, 1, 5, 50}) {
      const IntegralImage table(static_cast<const Raster<uint8_t>&>(image));
      const IntegralImage floatTable(floats);
      WindowSums window(image, radius);
      WindowSums floatWindow(floats, radius);
      for (int y = 0; y < height; ++y) {
        // Sums and Areas belong to the current row, so this has to come before the first row is
        // read, too.
        window.MoveToNextRow();
        floatWindow.MoveToNextRow();
        for (int x = 0; x < width; ++x) {
          const double mean = Mean(image, x, y, radius);
          ASSERT_NEAR(window.Sums()[x] / window.Areas()[x], mean, 1e-3);
          ASSERT_NEAR(floatWindow.Sums()[x] / floatWindow.Areas()[x], mean, 1e-3);
          ASSERT_NEAR(table.Mean(x, y, radius), mean, 1e-3);
          ASSERT_NEAR(floatTable.Mean(x, y, radius), mean, 1e-3);
        }
      }
    }
  }
}

TEST(IntegralImage, KeepsItsPrecisionOnALargeWhitePage) {
  // The total is 2500 * 7100 * 255 = 4526250000, above the 4294967295 that an unsigned 32-bit
  // number holds. The window asked for lies near the far corner, where the running sums are
  // largest.
  const GrayImage page(2500, 7100, 255);  // the sums pass 32 bits
  EXPECT_EQ(IntegralImage<uint8_t>(page).Mean(2490, 7090, 5), 255);
  EXPECT_EQ(GrayFilters::Histogram(page), 0);
}

TEST(GrayFilters, OtsuSplitsTwoClasses) {
  std::vector<int32_t> histogram(256);
  // With no pixels, or with a single shade as in the next case, there is nothing to split and the
  // threshold is 0.
  EXPECT_EQ(GrayFilters::OtsuThreshold(histogram), 0);
  histogram[20] = 10;
  EXPECT_EQ(GrayFilters::OtsuThreshold(histogram), 0);
  histogram[200] = 10;
  // The threshold is the darker shade itself, as a pixel equal to it counts as dark. Binarize
  // keeps the same rule below: 128 turns black at 128, and 129 white.
  EXPECT_EQ(GrayFilters::OtsuThreshold(histogram), 20);
  histogram[20] = 1'000'000;
  // 200 * 150000000 is 3e10, so shades weighted by these counts don't fit into 32 bits.
  histogram[200] = 150'000'000;
  EXPECT_EQ(GrayFilters::OtsuThreshold(histogram), 20);
  EXPECT_EQ(GrayFilters::BinarizeOtsu(GrayImage({7, 9, 9, 7}, 2)), GrayImage({0, 255, 255, 0}, 2));
  EXPECT_EQ(GrayFilters::Binarize(GrayImage({128, 129}, 2), 128), GrayImage({0, 255}, 2));
}

// Both rules spelled out for one pixel.
bool DarkByMean(uint8_t p, double mean, float factor) {
  if (p == 0 || p == 255) return p == 0;
  // For p = 100, mean = 110 and factor = 0.05, above is -10 and the limit is 110 * 0.948 + 0.5,
  // about 104.8, so the pixel is dark. A pixel equal to a mean of 100 stays light, as its limit is
  // 95.5.
  const double above = p - mean;
  return p <= mean * std::abs((above / (255 - above) - 1) * factor + 1) + 0.5;
}

TEST(GrayFilters, LocalThresholdsFollowTheirDefinition) {
  const GrayImage image = Noise(41, 30);
  const int radius = 4;
  const GrayImage byMean = GrayFilters::LocalMeanThreshold(image, radius, 0.05f);
  const GrayImage byDeviation = GrayFilters::LocalDeviationThreshold(image, radius, 0.5f);
  FloatImage squares(image.Width(), image.Height());
  for (int y = 0; y < image.Height(); ++y) {
    for (int x = 0; x < image.Width(); ++x) {
      const double p = image.Row(y)[x];
      // This pass has to finish before the next begins, since each deviation averages these values
      // over a whole window, including rows further down.
      squares.Row(y)[x] = static_cast<float>(std::abs(p * p - Mean(image, x, y, radius)));
    }
  }
  for (int y = 0; y < image.Height(); ++y) {
    for (int x = 0; x < image.Width(); ++x) {
      const uint8_t p = image.Row(y)[x];
      const double mean = Mean(image, x, y, radius);
      ASSERT_EQ(byMean.Row(y)[x] == 0, DarkByMean(p, mean, 0.05f)) << x << "," << y;
      const double deviation = std::sqrt(Mean(squares, x, y, radius));
      // A deviation of 64 around a mean of 100 gives (0.5 - 1) * 0.5 + 1 = 0.75 and so a threshold
      // of 75. A pixel that equals it is dark.
      const double threshold = std::abs((deviation / 128 - 1) * 0.5 + 1) * mean;
      ASSERT_EQ(byDeviation.Row(y)[x] == 0, threshold >= p) << x << "," << y;
    }
  }
}

TEST(GrayFilters, LocalThresholdsSeeBarsUnderAShadow) {
  // Bars 60 darker than the paper, which is lighter from left to right, with margins around them.
  GrayImage image(300, 60);
  const auto isBar = [](int x, int y) {
    return x >= 60 && x < 240 && y >= 10 && y < 50 && x % 8 < 4;
  };
  for (int y = 0; y < 60; ++y) {
    for (int x = 0; x < 300; ++x) {
      // Paper runs from 80 to 229. Bars at the right reach 137, lighter than the paper of 110
      // where the bars begin, so no single threshold parts the two.
      image.Row(y)[x] = static_cast<uint8_t>(80 + x / 2 - (isBar(x, y) ? 60 : 0));
    }
  }
  const auto wrong = [&](const GrayImage& binary) {
    int count = 0;
    // Stays 8 pixels, one full period, away from both ends of the bars and counts the columns of
    // the middle row that came out in the wrong colour.
    for (int x = 68; x < 232; ++x) count += (binary.Row(30)[x] == 0) != isBar(x, 30);
    return count;
  };
  EXPECT_GT(wrong(GrayFilters::BinarizeOtsu(image)), 30);
  EXPECT_EQ(wrong(GrayFilters::MidRangeThreshold(image, 5)), 0);
  EXPECT_EQ(wrong(GrayFilters::AdaptiveThreshold(image, 5)), 0);
  EXPECT_EQ(wrong(GrayFilters::LocalMeanThreshold(image, 22, 0.05f)), 0);
}

TEST(GrayFilters, NearlyWhiteIsLightWhenCombined) {
  const GrayImage image({0, 249, 250, 255, 252, 251}, 3);
  const GrayImage binary = GrayFilters::Combined(image);
  EXPECT_EQ(binary.GetPixel(0, 0), 0);
  // The lower row is within 4 of white and has to come out white throughout. Nothing is asked of
  // 249 and 250 above it.
  for (int x = 0; x < 3; ++x) EXPECT_EQ(binary.Row(1)[x], 255);
}

TEST(GrayFilters, EmptyImagesStayEmpty) {
  const GrayImage empty;
  // A filter has to hand back an empty image here rather than throw or read a first row.
  for (const GrayImage& result :
       {GrayFilters::BinarizeOtsu(empty), GrayFilters::MidRangeThreshold(empty, 5),
        GrayFilters::AdaptiveThreshold(empty, 5), GrayFilters::LocalMeanThreshold(empty, 22, 0.05f),
        GrayFilters::Combined(empty)}) {
    EXPECT_TRUE(result.IsEmpty());
  }
}

}  // namespace
}  // namespace korvo::scanner
