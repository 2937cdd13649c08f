#include "drawing/image_attributes.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "drawing/content_hash.h"
#include "drawing/image.h"

namespace korvo::drawing {
namespace {

// One pixel before and after a change.
template <typename Change>
uint32_t After(uint32_t color, Change change) {
  raster::Pixels pixels(1, 1);
  raster::SetArgb(pixels.Row(0), color);
  change(pixels);
  return raster::ToArgb(pixels.Row(0));
}

TEST(ImageAttributes, ChangeColors) {
  const auto threshold = [](float level) {
    return [=](raster::Pixels& p) { ImageAttributesApplier::ApplyThreshold(p, level); };
  };
  EXPECT_EQ(After(0xC8800A0A, threshold(0.5f)), 0xC8FFFFFF);
  EXPECT_EQ(After(0xFF7F7F7F, threshold(0.5f)), 0xFF000000);
  EXPECT_EQ(After(0xFF7F7F7F, threshold(-1)), 0xFF7F7F7F);

  const auto opacity = [](float value) {
    return [=](raster::Pixels& p) { ImageAttributesApplier::ApplyOpacity(p, value); };
  };
  EXPECT_EQ(After(0xFFFF0000, opacity(0.5f)), 0x7FFF0000u);
  EXPECT_EQ(After(0xFFFF0000, opacity(1)), 0xFFFF0000);

  const ColorRemap table[] = {{0xFF102030, 0xFF00FF00}, {0xFF102030, 0xFFFF0000}};
  const auto remap = [&](raster::Pixels& p) { ImageAttributesApplier::ApplyRemapTable(p, table); };
  EXPECT_EQ(After(0xFF102030, remap), 0xFF00FF00);
  EXPECT_EQ(After(0xFF102031, remap), 0xFF102031);

  ColorMatrix matrix;
  matrix.elements[3][3] = 0.5f;  // half the alpha
  matrix.elements[0][0] = 0;     // red becomes green
  matrix.elements[0][1] = 1;
  matrix.elements[4][2] = 1;  // full blue
  ColorMatrixHolder attributes;
  const auto apply = [&](raster::Pixels& p) { ImageAttributesApplier::Apply(p, attributes); };
  EXPECT_EQ(After(0xFFFF0000, apply), 0xFFFF0000);
  attributes.SetMatrix(matrix);
  EXPECT_EQ(After(0xFFFF0000, apply), 0x8000FFFF);
  attributes.remapTable = {{0xFFFF0000, 0xFF000000}};
  EXPECT_EQ(After(0xFFFF0000, apply), 0x800000FF);
  attributes.threshold = 1;
  EXPECT_EQ(After(0xFFFF0000, apply), 0x80FFFFFF);
}

TEST(BitmapOps, ScalesAndMirrors) {
  Bitmap bitmap(4, 2);
  for (int y = 0; y < 2; ++y) {
    for (int x = 0; x < 4; ++x) raster::SetArgb(bitmap.Pixels().Row(y) + 4 * x, 0xFF000000 | x);
  }
  EXPECT_EQ(BitmapOps::Resize(bitmap.Pixels().Clone(), -50, 20).Size(), (Size{50, 20}));
  EXPECT_EQ(BitmapOps::Resize(bitmap.Pixels().Clone(), 0, 20).Size(), (Size{4, 2}));

  Bitmap target(6, 4);
  bitmap.DrawOnto(target, true, false, {1, 0, 3, 2}, {2.9f, 1, 3, 2});
  const uint32_t row[] = {0, 0, 0xFF000003, 0xFF000002, 0xFF000001, 0};
  for (int x = 0; x < 6; ++x) EXPECT_EQ(target.GetPixel(x, 1), row[x]) << x;
  EXPECT_EQ(target.GetPixel(2, 0), 0u);
  EXPECT_EQ(target.GetPixel(2, 3), 0u);
}

TEST(RenderImageCache, NamesDataByItsContent) {
  const std::vector<uint8_t> abc = {'a', 'b', 'c'};
  const std::vector<uint8_t> md4 = {0xA4, 0x48, 0x01, 0x7A, 0xAF, 0x21, 0xD8, 0x52,
                                    0x5F, 0xC1, 0x0A, 0xE8, 0x7A, 0xA6, 0x72, 0x9D};  // RFC 1320
  EXPECT_EQ(ContentHasher::ComputeHash(HashAlgorithm::Md4, abc), md4);
  RenderImageCache<int> cache;
  const auto data = std::make_shared<const std::vector<uint8_t>>(abc);
  const auto twin = std::make_shared<const std::vector<uint8_t>>(abc);
  EXPECT_EQ(cache.GetId(data), cache.GetId(twin));
  EXPECT_THAT(cache.GetId(data), testing::ElementsAreArray(md4));
}

}  // namespace
}  // namespace korvo::drawing
