/*
 * Compares fast local thresholding with a slow reference that follows the definition pixel by
 * pixel, then checks its building blocks and the whole multi-scale run. The blocks are a flood
 * fill that drops components by size, a reduction by square blocks and a step that spreads coarse
 * thresholds onto a finer grid. In masks and binary images alike, 0 marks what is kept or dark and
 * 255 the rest.
 */
#include "extras/scanner/local_stats.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace korvo::scanner {
namespace {

GrayImage Noise(int width, int height) {
  std::mt19937 random(3);
  GrayImage image(width, height);
  // The sum is at most 199 + 55 = 254, so it fits a byte without wrapping.
  for (uint8_t& pixel : image.Data()) pixel = static_cast<uint8_t>(random() % 200 + random() % 56);
  return image;
}

template <typename Visit>
void VisitWindow(int x, int y, int radius, const GrayImage& image, Visit visit) {
  // The window is cut at the image border, so pixels near an edge have fewer neighbours and a
  // smaller area.
  for (int row = std::max(y - radius, 0); row <= std::min(y + radius, image.Height() - 1); ++row) {
    for (int column = std::max(x - radius, 0); column <= std::min(x + radius, image.Width() - 1);
         ++column) {
      visit(column, row);
    }
  }
}

TEST(LocalStats, EdgeStatisticsFollowTheirDefinition) {
  const GrayImage image = Noise(40, 33), flat = LocalStats::LowContrastMask(image, 1);
  const int radius = 6;
  const float fraction = 0.4f;
  const GrayImage thresholds = LocalStats::EdgeStatisticsThreshold(image, 1, radius, fraction);
  FloatImage means(40, 33);
  IntImage counts(40, 33);
  // The means need a pass of their own, because the deviations below use the mean at each
  // neighbour's position, which must already be known.
  for (int y = 0; y < 33; ++y) {
    for (int x = 0; x < 40; ++x) {
      double sum = 0;
      VisitWindow(x, y, radius, image, [&](int column, int row) {
        if (flat.Row(row)[column] != 0) return;
        ++counts.Row(y)[x];
        sum += image.Row(row)[column];
      });
      // A window without any contrasting pixel has a sum of 0; dividing by 1 then gives a mean of
      // 0 instead of NaN.
      means.Row(y)[x] = static_cast<float>(sum / std::max(counts.Row(y)[x], 1));
    }
  }
  int dark = 0;
  for (int y = 0; y < 33; ++y) {
    for (int x = 0; x < 40; ++x) {
      double squares = 0, area = 0;
      VisitWindow(x, y, radius, image, [&](int column, int row) {
        // Flat pixels count towards the area but add nothing to the squares, so they lower the
        // deviation.
        ++area;
        const double off = image.Row(row)[column] - means.Row(row)[column];
        if (flat.Row(row)[column] == 0) squares += off * off;
      });
      const double threshold = means.Row(y)[x] + 0.5 * std::sqrt(squares / area);
      // Here 6 * 6 * 0.4 = 14.4, so a pixel needs at least 15 contrasting neighbours before it can
      // be dark.
      const bool isDark =
          counts.Row(y)[x] >= radius * radius * fraction && image.Row(y)[x] <= threshold;
      dark += isDark;
      ASSERT_NEAR(thresholds.Row(y)[x], isDark ? std::floor(threshold + 0.5) : 0, 1)
          << x << "," << y;
    }
  }
  // Of 1320 pixels, both dark and other ones must be plentiful, or the comparison above would have
  // tried only one branch.
  EXPECT_GT(dark, 100);
  EXPECT_LT(dark, 1200);
}

TEST(LocalStats, RemovesWhatIsTooSmallOrTooLarge) {
  // A single pixel, three that touch at corners, and a row of five.
  GrayImage mask({255, 255, 255, 255, 0,    //
                  0,   255, 255, 255, 255,  //
                  255, 0,   255, 255, 255,  //
                  0,   255, 255, 255, 255,  //
                  255, 255, 255, 255, 255,  //
                  0,   0,   0,   0,   0},
                 5);
  // FloodFill works on a copy, as the untouched mask is needed for the removal below.
  GrayImage visited = mask;
  std::vector<Point> points;
  EXPECT_EQ(LocalStats::FloodFill(visited, {0, 1}, points), 3);
  EXPECT_EQ(points, (std::vector<Point>{{0, 1}, {1, 2}, {0, 3}}));
  LocalStats::RemoveComponentsBySize(mask, 2, 4);
  // The indices 5, 11 and 15 are the three pixels joined at corners; sizes 1 and 5 fall outside
  // the limits of 2 and 4.
  for (int i = 0; i < 30; ++i) EXPECT_EQ(mask.Data()[i] == 0, i == 5 || i == 11 || i == 15) << i;
}

TEST(LocalStats, ReducesWholeBlocksAndSpreadsThresholds) {
  // Only the upper left block is whole: (1 + 2 + 3 + 5) / 4 = 2.75, cut to 2. The nines left over
  // in the last row and column are dropped.
  EXPECT_EQ(LocalStats::ReduceByBlocks(GrayImage({1, 2, 9, 3, 5, 9, 9, 9, 9}, 3), 2),
            GrayImage(1, 1, 2));
  GrayImage thresholds(5, 2, 9);
  // The first mask cell is 0, so its threshold 7 fills columns 0 and 1. The second is 255 and
  // leaves 9 in place, and column 4 belongs to no cell.
  LocalStats::SpreadThresholds(thresholds, {GrayImage({0, 255}, 2), GrayImage({7, 8}, 2)}, 2);
  EXPECT_EQ(thresholds, GrayImage({7, 7, 9, 9, 9, 7, 7, 9, 9, 9}, 5));
}

TEST(LocalStats, SeesBarsOnAShadedPageAtAllSizes) {
  const int width = 400, height = 240;
  GrayImage image(width, height);
  const auto isBar = [](int x, int y) {
    return x >= 100 && x < 300 && y >= 60 && y < 180 && x % 10 < 5;
  };
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      image.Row(y)[x] = static_cast<uint8_t>((120 + x / 4) * (isBar(x, y) ? 0.4 : 1));
    }
  }
  for (const int levels : {1, 3}) {
    const GrayImage binary = LocalStats::MultiScaleThreshold(image, 30, 2, levels, 0.52f, 0.1f);
    for (int x = 0; x < width; ++x) ASSERT_EQ(binary.Row(120)[x] == 0, isBar(x, 120)) << x;
  }
  EXPECT_TRUE(LocalStats::MultiScaleThreshold(GrayImage(), 30, 2, 3, 0.52f, 0.1f).IsEmpty());
  // A single pixel cannot be halved, so asking for three levels must not shrink it away.
  EXPECT_EQ(LocalStats::MultiScaleThreshold(GrayImage(1, 1, 9), 30, 2, 3, 0.52f, 0.1f).Width(), 1);
}

}  // namespace
}  // namespace korvo::scanner
