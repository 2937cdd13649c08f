/*
 * Follows a scanned picture on its way to a gray image: colours are laid on white paper, the
 * picture may be turned, filtered and inverted, and its resolution goes along with the turn. The
 * median filter is compared with plain selection of the middle value, the other steps with small
 * pictures worked out by hand.
 */
#include "extras/scanner/picture_preparation.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <random>

#include "common/errors.h"

namespace korvo::scanner {
namespace {

raster::Pixels Picture(int width, std::initializer_list<std::array<uint8_t, 4>> colors) {
  // The height comes from an integer division, so the colours must fill whole rows.
  raster::Pixels pixels(width, static_cast<int>(colors.size()) / width);
  int i = 0;
  for (const auto& color : colors) {
    std::memcpy(pixels.Row(i / width) + i % width * 4, color.data(), 4);
    ++i;
  }
  return pixels;
}

TEST(ReadGray, SeesPremultipliedColoursOnWhitePaper) {
  const raster::Pixels pixels = Picture(
      5, {{10, 20, 30, 255}, {0, 0, 0, 0}, {0, 0, 0, 128}, {255, 255, 255, 255}, {64, 64, 64, 64}});
  // Premultiplied colours need only the missing coverage added: black at alpha 128 gives 0 + 255 -
  // 128 = 127, and 64 at alpha 64 gives 64 + 191 = 255.
  EXPECT_EQ(ReadGray(pixels), GrayImage({20, 255, 127, 255, 255}, 5));
  EXPECT_EQ(ReadGray(pixels, true), GrayImage({235, 0, 128, 0, 0}, 5));
}

TEST(ScanImage, TurnsClockwise) {
  const auto gray = [](uint8_t value) { return std::array<uint8_t, 4>{value, value, value, 255}; };
  const struct {
    int degrees, width;
    std::vector<uint8_t> pixels;
  } cases[] = {{0, 3, {1, 2, 3, 4, 5, 6}},
               {90, 2, {4, 1, 5, 2, 6, 3}},
               {180, 3, {6, 5, 4, 3, 2, 1}},
               {270, 2, {3, 6, 2, 5, 1, 4}}};
  for (const auto& c : cases) {
    ScanImage image{Picture(3, {gray(1), gray(2), gray(3), gray(4), gray(5), gray(6)}), 100, 200};
    image.Rotate(c.degrees);
    EXPECT_EQ(ReadGray(image.pixels), GrayImage(c.pixels, c.width)) << c.degrees;
    // A quarter turn swaps the two resolutions along with width and height.
    EXPECT_EQ(image.horizontalResolution, c.width == 3 ? 100 : 200);
  }
  EXPECT_THROW(ScanImage().Rotate(360), ArgumentException);
}

TEST(MedianFilter, AgreesWithSorting) {
  std::mt19937 random(5);
  GrayImage image(23, 11);
  for (uint8_t& pixel : image.Data()) pixel = static_cast<uint8_t>(random());
  // A window of 31 exceeds the image in both directions, so it reaches past opposite borders at
  // once.
  for (const int window : {1, 3, 5, 31}) {
    const GrayImage filtered = MedianFilter(image, window);
    for (int y = 0; y < image.Height(); ++y) {
      for (int x = 0; x < image.Width(); ++x) {
        std::vector<uint8_t> values;
        for (int i = 0; i < window * window; ++i) {
          // Clamping repeats the border pixels outside the image; 10 and 22 are the last row and
          // column.
          values.push_back(image.Row(std::clamp(
              y + i / window - window / 2, 0, 10))[std::clamp(x + i % window - window / 2, 0, 22)]);
        }
        std::nth_element(values.begin(), values.begin() + values.size() / 2, values.end());
        ASSERT_EQ(filtered.Row(y)[x], values[values.size() / 2]) << window << ": " << x << "," << y;
      }
    }
  }
}

TEST(Prepare, DoesWhatIsAskedForInOrder) {
  const std::array<uint8_t, 4> black{0, 0, 0, 255}, white{255, 255, 255, 255};
  ScanImage image{Picture(2, {black, white})};
  // The turn puts black above white and inversion then swaps them, giving 255 over 0.
  EXPECT_EQ(Prepare({image.pixels.Clone()}, {.rotation = 90, .invert = true}),
            GrayImage({255, 0}, 1));
  EXPECT_EQ(Prepare({image.pixels.Clone()}, {.medianFilter = true, .medianWindow = 1}),
            GrayImage({0, 255}, 2));
}

}  // namespace
}  // namespace korvo::scanner
