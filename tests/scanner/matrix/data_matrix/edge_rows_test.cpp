/*
 * Checks EdgeRows against a plain look at the pixels: an edge is a pixel of the colour asked for
 * whose left neighbour has the other colour. Columns turns the picture, so that the same class
 * finds edges down a column, and EdgesFrom must agree with IsEdge place by place.
 */
#include "scanner/matrix/data_matrix/edge_rows.h"

#include <gtest/gtest.h>

#include <random>

namespace korvo::scanner {
namespace {

GrayImage RandomImage(int width, int height) {
  GrayImage image(width, height);
  std::mt19937 random(width);
  for (uint8_t& pixel : image.Data()) pixel = random() % 2 ? 255 : 0;
  return image;
}

// The ends of the rows are where mistakes would hide.
TEST(EdgeRowsTest, SeesEachChangeOfColourInRowsAndColumns) {
  for (const auto& [width, height] : {Size{1, 1}, {16, 8}, {17, 9}, {47, 31}, {33, 64}}) {
    const GrayImage image = RandomImage(width, height);
    const BitImage dark(image), turned = dark.Columns();
    const EdgeRows rows(dark), columns(turned);
    ASSERT_EQ(rows.Count(), height);
    ASSERT_EQ(columns.Count(), width);
    const auto isDark = [&](int x, int y) { return image.GetPixel(x, y) == 0; };
    // Three places beyond each end are asked for as well, where GetPixel and EdgeRows must agree
    // on what lies outside.
    for (int y = -3; y < height + 3; ++y) {
      for (int x = -3; x < width + 3; ++x) {
        for (const bool dark : {false, true}) {
          const bool isHere = isDark(x, y) == dark;
          if (y >= 0 && y < height) {
            EXPECT_EQ(rows.IsEdge(y, x, dark), isHere && isDark(x - 1, y) != dark) << x << ' ' << y;
          }
          if (x >= 0 && x < width) {
            EXPECT_EQ(columns.IsEdge(x, y, dark), isHere && isDark(x, y - 1) != dark)
                << x << ' ' << y;
          }
        }
      }
    }
  }
}

TEST(EdgeRowsTest, TellsManyPlacesAtOnce) {
  const GrayImage image = RandomImage(61, 1);
  const BitImage dark(image);
  const EdgeRows rows(dark);
  for (const int first : {-1000, -33, -20, -5, 0, 7, 50, 60, 1000}) {
    const unsigned edges = rows.EdgesFrom(0, first, EdgeRows::kMostPlaces, true);
    // Bit i stands for place first + i. Bits from kMostPlaces up were not asked for and must be 0,
    // so all 32 are looked at.
    for (int i = 0; i < 32; ++i) {
      const bool isAsked = i < EdgeRows::kMostPlaces;
      EXPECT_EQ(edges >> i & 1, isAsked && rows.IsEdge(0, first + i, true)) << first << ' ' << i;
    }
  }
}

}  // namespace
}  // namespace korvo::scanner
