/*
 * Paints small RGBA pictures from a function of the coordinates, reduces them to their dark colour
 * and compares pixels. One test expects pure black and white; the other expects the picture back
 * untouched when there is too little contrast, too few colours or too many pixels.
 */
#include "extras/scanner/color_quantizer.h"

#include <gtest/gtest.h>

#include <array>
#include <functional>

namespace korvo::scanner {
namespace {

using Rgba = std::array<uint8_t, 4>;

raster::Pixels Paint(int width, int height, const std::function<Rgba(int, int)>& colour) {
  raster::Pixels pixels(width, height);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const Rgba c = colour(x, y);
      std::copy(c.begin(), c.end(), pixels.Row(y) + 4 * x);
    }
  }
  return pixels;
}

TEST(ColorQuantizer, MakesColouredBarsBlackOnWhite) {
  // Dark red bars in slightly changing shades on yellow paper, with transparent pixels in between.
  const auto picture = Paint(90, 20, [](int x, int y) -> Rgba {
    if (x % 3 == 0) return {static_cast<uint8_t>(120 + y), 10, 20, 255};
    // Fully transparent pixels have black colour bytes, so code that ignored alpha would take them
    // for bars; they must come out as opaque white.
    if (x % 3 == 1) return {0, 0, 0, 0};
    return {250, static_cast<uint8_t>(220 + y), 90, 255};
  });
  const auto result = ColorQuantizer::ReduceToDark(picture.Clone(), 5);
  for (int y = 0; y < 20; ++y) {
    for (int x = 0; x < 90; ++x) {
      const uint8_t* pixel = result.Row(y) + 4 * x;
      const uint8_t value = x % 3 == 0 ? 0 : 255;
      ASSERT_EQ((Rgba{pixel[0], pixel[1], pixel[2], pixel[3]}), (Rgba{value, value, value, 255}));
    }
  }
}

TEST(ColorQuantizer, LeavesPicturesWithoutContrast) {
  // Compares the first row alone, which is enough because the colour functions used here ignore y.
  const auto unchanged = [](int width, int height, int colors,
                            const std::function<Rgba(int, int)>& colour) {
    const auto result = ColorQuantizer::ReduceToDark(Paint(width, height, colour), colors);
    for (int x = 0; x < width; ++x) {
      if (!std::equal(result.Row(0) + 4 * x, result.Row(0) + 4 * x + 4, colour(x, 0).begin())) {
        return false;
      }
    }
    return true;
  };
  const auto stripes = [](int x, int) {
    return x % 2 ? Rgba{9, 9, 9, 255} : Rgba{200, 200, 200, 255};
  };
  // The control case: these stripes do change when two colours are allowed, so the unchanged
  // results below come from their own conditions.
  EXPECT_FALSE(unchanged(10, 1, 2, stripes));
  EXPECT_TRUE(unchanged(10, 1, 1, stripes));
  // 2'000'001 / 1000 + 1 is 2001, so the picture has 2,001,000 pixels, just above two million, and
  // is returned as it came.
  EXPECT_TRUE(unchanged(2'000'001 / 1000 + 1, 1000, 5, stripes));
  EXPECT_TRUE(unchanged(10, 1, 5, [](int, int) { return Rgba{200, 30, 30, 255}; }));
  // Red and blue of equal lightness.
  EXPECT_TRUE(unchanged(10, 1, 5, [](int x, int) {
    return x % 2 ? Rgba{200, 30, 30, 255} : Rgba{30, 30, 200, 255};
  }));
}

}  // namespace
}  // namespace korvo::scanner
