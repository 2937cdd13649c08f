/*
 * Draws specks and stripes as bit images, runs BarTiles over them and counts the dark pixels that
 * Crossing leaves for one direction. Each case wants all or nothing: as many dark pixels as the
 * whole image has where lines in that direction cross the stripes, otherwise none. The fixed seed
 * makes the specks the same in every run.
 */
#include "scanner/stacked/bar_tiles.h"

#include <gtest/gtest.h>

#include <array>
#include <random>

namespace korvo::scanner {
namespace {

constexpr int kSide = 200;

template <typename IsDark>
BitImage Fill(IsDark isDark, int width = kSide) {
  GrayImage image(width, kSide, 255);
  for (int y = 0; y < kSide; ++y) {
    for (int x = 0; x < width; ++x) {
      if (isDark(x, y)) image.Row(y)[x] = 0;
    }
  }
  return BitImage(image);
}

int CountDark(const BitImage& image) {
  int count = 0;
  for (int y = 0; y < kSide; ++y) {
    for (int x = 0; x < image.Width(); ++x) count += image.IsDark(x, y);
  }
  return count;
}

TEST(BarTiles, KeepsBarsThatLinesCrossAndNothingElse) {
  constexpr double kRatio = 2.2;
  std::mt19937 random(1);
  std::array<std::array<bool, kSide>, kSide> isSpeck;
  for (auto& row : isSpeck) {
    for (bool& one : row) one = random() % 2 == 0;
  }
  // A speck is a square of 3 by 3 pixels: the pixel at (100, 10) takes its colour from
  // isSpeck[3][33].
  const BitImage specks = Fill([&](int x, int y) { return isSpeck[y / 3][x / 3]; });
  // With a gap in every fourth row, as a worn printer leaves.
  const BitImage upright = Fill([](int x, int y) { return x % 8 < 4 && y % 4 != 0; });
  // Along (1, 1) the sum x + y grows, so such lines cross these stripes; along (1, -1) it stays
  // the same and they run inside one stripe.
  const BitImage aslant = Fill([](int x, int y) { return (x + y) % 8 < 4; });
  // A symbol whose middle looks otherwise.
  const BitImage ends = Fill(
      [&](int x, int y) { return x < 32 || x >= 240 ? x % 8 < 4 : isSpeck[y / 3][x / 3]; }, 400);
  const struct {
    const BitImage& image;
    PointD way;
    bool isKept;
  } kCases[] = {{specks, {1, 0}, false},  {specks, {0, 1}, false},  {specks, {1, 1}, false},
                {upright, {1, 0}, true},  {upright, {0, 1}, false}, {aslant, {1, 1}, true},
                {aslant, {1, -1}, false}, {ends, {1, 0}, true}};
  for (const auto& [image, way, isKept] : kCases) {
    const int left = CountDark(BarTiles(image, {&way, 1}).Crossing(way, kRatio));
    EXPECT_EQ(left, isKept ? CountDark(image) : 0) << way.x << " " << way.y;
  }
}

}  // namespace
}  // namespace korvo::scanner
