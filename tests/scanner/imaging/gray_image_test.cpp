#include "scanner/imaging/gray_image.h"

#include <gtest/gtest.h>

#include "scanner/context/decode_result.h"

namespace korvo::scanner {
namespace {

TEST(GrayImage, IsMadeOfFullRows) {
  EXPECT_EQ(GrayImage(std::vector<uint8_t>(12), 4).Height(), 3);
  EXPECT_THROW(GrayImage(std::vector<uint8_t>(13), 4), ArgumentOutOfRangeException);
  EXPECT_THROW(GrayImage(std::vector<uint8_t>(13), 0), ArgumentOutOfRangeException);
  EXPECT_THROW(GrayImage(-1, 5), ArgumentOutOfRangeException);
  EXPECT_THROW(GrayImage(2000000000, 2000000000), ArgumentOutOfRangeException);
}

TEST(GrayImage, IsWhiteOutside) {
  GrayImage image(3, 2, 7);
  for (const Point p : {Point{-1, 0}, Point{3, 0}, Point{0, 2}, Point{0, -1}}) {
    image.SetPixel(p.x, p.y, 99);
    EXPECT_EQ(image.GetPixel(p.x, p.y), 255);
  }
  EXPECT_EQ(image, GrayImage(3, 2, 7));
  EXPECT_EQ(image.At({2, 1}), 7);
  EXPECT_THROW(image.At({0, 2}), IndexOutOfRangeException);
}

TEST(GrayImage, WalksLinesInsideTheImage) {
  const GrayImage image({10, 10, 200, 200, 200, 10, 1, 2, 3, 4, 5, 6}, 6);
  EXPECT_EQ(image.LinePoints({0, 0}, {3, 1}), (std::vector<Point>{{0, 0}, {1, 0}, {2, 1}, {3, 1}}));
  EXPECT_EQ(image.LinePoints({9, 9}, {5, 1}), (std::vector<Point>{{5, 1}}));
  EXPECT_EQ(image.LineRuns({0, 0}, {5, 0}, 128), (RunLengthList{2, 3, 1}));
  EXPECT_EQ(image.LinePixels({2, 0}, {2, 0}), (std::vector<uint8_t>{200, 3}));
  EXPECT_EQ(image.LinePixels({0, 1}, {2, 1}), (std::vector<uint8_t>{1, 2, 3, 4, 5, 6}));
  EXPECT_TRUE(GrayImage().LineRuns({0, 0}, {5, 0}, 128).empty());
}

TEST(GrayImage, ThresholdsLieBetweenDarkAndLight) {
  GrayImage image(20, 10, 200);
  EXPECT_EQ(image.RectThreshold(0, 0, 20, 10), 101);
  EXPECT_EQ(GrayImage(20, 10, 0).Threshold(), 2);
  EXPECT_EQ(GrayImage().Threshold(), 2);
  for (int y = 0; y < 10; ++y) image.SetPixel(3, y, 40);
  EXPECT_EQ(image.Threshold(), (41 + 200) / 2);
  EXPECT_EQ(image.LineThreshold({0, 4}, {5, 4}), 41);
  EXPECT_EQ(image.RectThreshold(2, 0, 0, 9), image.LineThreshold({2, 0}, {2, 9}));
  EXPECT_EQ(image.RectThreshold(-5, -5, 9, 100), (41 + 200) / 2);
  EXPECT_EQ(image.RectThreshold(4, 0, 2000000000, 3), 101);
  EXPECT_EQ(image.RectThreshold(50, 0, 5, 3), 2);
  EXPECT_EQ(image.RegionThreshold({{0, 0}, {9, 0}, {0, 9}, {9, 9}}), (41 + 200) / 2);
}

TEST(GrayImage, RemembersItsThresholdButCopiesDoNot) {
  GrayImage image(4, 4, 200);
  const uint8_t before = image.Threshold();
  for (uint8_t& pixel : image.Data()) pixel = 100;
  EXPECT_EQ(image.Threshold(), before);
  EXPECT_NE(GrayImage(image).Threshold(), before);
}

}  // namespace
}  // namespace korvo::scanner
