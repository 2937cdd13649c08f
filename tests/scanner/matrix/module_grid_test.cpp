/*
 * Paints a random module pattern whose rows are pushed sideways by a sine, starts a ModuleGrid
 * from straight corners, and lets Bend fit it to the image. Afterwards At must give the places
 * where the modules really lie.
 */
#include "scanner/matrix/module_grid.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace korvo::scanner {
namespace {

TEST(ModuleGrid, FollowsFoldsOfAnyShape) {
  constexpr int kPixels = 6;  // a module
  for (const Size size : {Size{12, 90}, Size{90, 12}, Size{40, 40}}) {
    GrayImage pattern(size.width, size.height);
    std::mt19937 random(1);
    for (uint8_t& module : pattern.Data()) {
      module = random() % 2 ? ModuleGrid::kLight : ModuleGrid::kDark;
    }
    // Rows lie up to two pixels aside.
    const auto aside = [](double y) { return 2 * std::sin(y / kPixels / 5); };
    GrayImage image((size.width + 2) * kPixels, (size.height + 2) * kPixels);
    for (int y = 0; y < image.Height(); ++y) {
      for (int x = 0; x < image.Width(); ++x) {
        // Undoes the shift to find the module a pixel belongs to; the 1 is the margin of one
        // module. Unshifted, x = 6 gives floor(6.5 / 6) - 1 = 0.
        const double column = std::floor((x + 0.5 - aside(y)) / kPixels) - 1;
        image.Row(y)[x] = pattern.GetPixel(static_cast<int>(column), y / kPixels - 1);
      }
    }
    const float right = static_cast<float>((size.width + 1) * kPixels);
    const float bottom = static_cast<float>((size.height + 1) * kPixels);
    ModuleGrid grid(size,
                    {{{kPixels, kPixels}, {right, kPixels}, {right, bottom}, {kPixels, bottom}}});
    for (int round = 0; round < 5; ++round) grid.Bend(image, pattern);
    for (int y = 0; y < size.height; ++y) {
      const PointF place = grid.At(size.width / 2.0f, y + 0.5f);
      const double row = (y + 1.5) * kPixels;
      // The tolerance of one pixel is less than the two of the fold, so a grid left straight would
      // fail.
      EXPECT_NEAR(place.x, (size.width / 2.0 + 1) * kPixels + aside(row), 1)
          << size.width << ' ' << y;
      EXPECT_NEAR(place.y, row, 1) << size.width << ' ' << y;
    }
  }
}

}  // namespace
}  // namespace korvo::scanner
