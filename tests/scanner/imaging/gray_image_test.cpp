/*
 * Checks how a grey image is built and what it answers beyond its borders, then holds the sampler
 * that reads four places at once to the image's own answers for each place.
 */
#include "scanner/imaging/gray_image.h"

#include <gtest/gtest.h>

#include <limits>

#include "common/errors.h"
#include "scanner/imaging/four_places.h"

namespace korvo::scanner {
namespace {

TEST(GrayImage, IsMadeOfFullRows) {
  EXPECT_EQ(GrayImage(std::vector<uint8_t>(12), 4).Height(), 3);
  EXPECT_THROW(GrayImage(std::vector<uint8_t>(13), 4), ArgumentOutOfRangeException);
  // A width of 0 has to be refused before the height is worked out by division.
  EXPECT_THROW(GrayImage(std::vector<uint8_t>(13), 0), ArgumentOutOfRangeException);
  EXPECT_THROW(GrayImage(-1, 5), ArgumentOutOfRangeException);
  // The product doesn't fit into 32 bits, and the size has to be refused before memory is asked
  // for.
  EXPECT_THROW(GrayImage(2000000000, 2000000000), ArgumentOutOfRangeException);
}

TEST(GrayImage, IsWhiteOutside) {
  GrayImage image(3, 2, 7);
  for (const Point p : {Point{-1, 0}, Point{3, 0}, Point{0, 2}, Point{0, -1}}) {
    image.SetPixel(p.x, p.y, 99);
    EXPECT_EQ(image.GetPixel(p.x, p.y), 255);
  }
  // In row-by-row storage (3, 0) would fall on (0, 1), so this shows that no write slipped into
  // another row.
  EXPECT_EQ(image, GrayImage(3, 2, 7));
}

TEST(GrayImage, InterpolatesWithWhiteOutside) {
  const GrayImage image({0, 100, 200, 50}, 2);
  // Pixel centres lie at halves: x = 1 is midway between two columns, and y = 0.75 is a quarter of
  // the way to the second row.
  EXPECT_FLOAT_EQ(image.Bilinear(1, 0.75f), (0 + 100) / 2.f * 0.75f + (200 + 50) / 2.f * 0.25f);
  EXPECT_EQ(image.Bilinear(1.5f, 1.5f), 50);
  EXPECT_EQ(image.Bilinear(-9, 1), 255);
}

TEST(FourSampler, SeesFourPlacesAsTheyAreSeenOneByOne) {
  const GrayImage image({0, 100, 200, 50, 255, 7, 90, 3, 1, 180, 20, 66}, 4);
  const FourSampler sampler(image);
  const float nothing = std::numeric_limits<float>::quiet_NaN();
  const FourFloats x = {0.5f, 1.3f, 3.49f, 2.9f}, y = {0.5f, 2.49f, 1.1f, 1.9f};
  // Covers the borders themselves, a number too large for an int, a negative one and not-a-number.
  const FourFloats edge = {0, 1, 2.6f, 3}, far = {1e30f, -3, nothing, 3.5f};
  for (const FourPlaces& places : {FourPlaces{x, y}, FourPlaces{x, edge}, FourPlaces{far, y}}) {
    const FourFloats between = sampler.Bilinear(places), nearest = sampler.Nearest(places);
    for (int i = 0; i < 4; ++i) {
      const PointF place{places.x[i], places.y[i]};
      EXPECT_EQ(between[i], image.Bilinear(place.x, place.y));
      EXPECT_EQ(nearest[i], image.GetPixel(place));
    }
  }
}

}  // namespace
}  // namespace korvo::scanner
