#include "raster/indexed_picture.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace korvo::raster {
namespace {

using testing::ElementsAre;

constexpr uint32_t kWhite = 0xFFFFFFFF, kBlack = 0xFF000000;

// One digit a pixel: how dark it is, from 0 to 3.
std::vector<std::string> Show(const IndexedPicture& picture) {
  const Pixels pixels = picture.ToPixels();
  std::vector<std::string> rows;
  for (int y = 0; y < pixels.Height(); ++y) {
    rows.emplace_back();
    for (int x = 0; x < pixels.Width(); ++x) {
      rows.back() += static_cast<char>('3' - pixels.Row(y)[4 * x] / 85);
    }
  }
  return rows;
}

// Rows that are equal share their indices: what is drawn on some must not show on the others.
TEST(IndexedPicture, DrawsOnNothingButTheRowsItIsGiven) {
  IndexedPicture picture(4, {kWhite, kBlack});
  picture.AddRows(std::vector<uint8_t>{0, 0, 0, 1, 0, 0, 0, 0}.data(), 6);
  picture.Fill({-5, 2, 6, 1}, 1);
  EXPECT_THAT(Show(picture), ElementsAre("0003", "0003", "3003", "0003", "0003", "0003"));
  picture.Fill({1, 4, 1, 9}, 1);
  EXPECT_THAT(Show(picture), ElementsAre("0003", "0003", "3003", "0003", "0303", "0303"));
  EXPECT_TRUE(picture.IsRepeated(5));

  Coverage ink({0, -1, 3, 2});
  for (const int x : {0, 1, 2}) ink.Row(-1)[x] = static_cast<uint8_t>(42 + x);
  ink.Row(0)[0] = 128, ink.Row(0)[1] = 213;
  const auto shared = std::make_shared<Coverage>(ink);
  picture.Paint(std::vector<PlacedInk>{{shared, {1, 1}}, {shared, {-9, 9}}}, kBlack);
  EXPECT_THAT(Show(picture), ElementsAre("0013", "0233", "3003", "0003", "0303", "0303"));
  EXPECT_EQ(picture.Colors().size(), 4u);
}

// Such is the line under a text of marks that only give its direction.
TEST(IndexedPicture, PaintsNothingForInkWithoutWidth) {
  IndexedPicture picture(3, {kWhite, kBlack});
  picture.AddRows(std::vector<uint8_t>(8).data(), 2);
  const auto line = std::make_shared<Coverage>(Rectangle{1, 0, 0, 2}, 255);
  picture.Paint(std::vector<PlacedInk>{{line, {}}}, kBlack);
  EXPECT_THAT(Show(picture), ElementsAre("000", "000"));
}

// Or a translucent letter would show through the next one where they touch.
TEST(IndexedPicture, AddsUpTheInkOfOneText) {
  IndexedPicture picture(3, {kWhite, 0});
  picture.AddRows(std::vector<uint8_t>{0, 0, 1, 0, 0, 0, 0, 0}.data(), 1);
  const auto whole = std::make_shared<Coverage>(Rectangle{0, 0, 2, 1}, 255);
  const auto third = std::make_shared<Coverage>(Rectangle{0, 0, 2, 1}, 85);
  const std::vector<PlacedInk> glyphs = {{third, {0, 0}}, {third, {0, 0}}, {whole, {1, 0}}};
  picture.Paint(glyphs, 0x80FF0000);
  const Pixels pixels = picture.ToPixels();
  EXPECT_EQ(ToArgb(pixels.Row(0)), 0xFFFFAAAAu);
  EXPECT_EQ(ToArgb(pixels.Row(0) + 4), 0xFFFF7F7Fu);
  EXPECT_EQ(ToArgb(pixels.Row(0) + 8), 0x80FF0000u);
}

}  // namespace
}  // namespace korvo::raster
