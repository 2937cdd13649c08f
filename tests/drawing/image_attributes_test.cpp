/*
 * Checks colour changes on a single pixel, and that cached images are identified by a hash of
 * their bytes.
 */
#include "drawing/image_attributes.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "drawing/content_hash.h"
#include "tests/support/changed_pixel.h"

namespace korvo::drawing {
namespace {

TEST(ImageAttributes, ChangeColors) {
  const auto opacity = [](float value) {
    return [=](raster::Pixels& p) { ImageAttributesApplier::ApplyOpacity(p, value); };
  };
  // Half of 255 is 127.5, which is cut to 0x7F; the red channel stays as it was.
  EXPECT_EQ(After(0xFFFF0000, opacity(0.5f)), 0x7FFF0000u);
  EXPECT_EQ(After(0xFFFF0000, opacity(1)), 0xFFFF0000);

  // Both entries name the same old colour, and the first one wins. A colour that differs by one
  // step is left alone.
  const ColorRemap table[] = {{0xFF102030, 0xFF00FF00}, {0xFF102030, 0xFFFF0000}};
  const auto remap = [&](raster::Pixels& p) { ImageAttributesApplier::ApplyRemapTable(p, table); };
  EXPECT_EQ(After(0xFF102030, remap), 0xFF00FF00);
  EXPECT_EQ(After(0xFF102031, remap), 0xFF102031);
}

TEST(RenderImageCache, NamesDataByItsContent) {
  const std::vector<uint8_t> abc = {'a', 'b', 'c'};
  const std::vector<uint8_t> md4 = {0xA4, 0x48, 0x01, 0x7A, 0xAF, 0x21, 0xD8, 0x52,
                                    0x5F, 0xC1, 0x0A, 0xE8, 0x7A, 0xA6, 0x72, 0x9D};  // RFC 1320
  EXPECT_EQ(ContentHasher::ComputeHash(HashAlgorithm::Md4, abc), md4);
  RenderImageCache<int> cache;
  const auto data = std::make_shared<const std::vector<uint8_t>>(abc);
  const auto twin = std::make_shared<const std::vector<uint8_t>>(abc);
  // The two vectors are separate objects with equal content, so they must share an id, which is
  // the MD4 digest itself.
  EXPECT_EQ(cache.GetId(data), cache.GetId(twin));
  EXPECT_THAT(cache.GetId(data), testing::ElementsAreArray(md4));
}

}  // namespace
}  // namespace korvo::drawing
