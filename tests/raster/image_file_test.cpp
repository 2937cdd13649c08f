#include "raster/image_file.h"

#include <gtest/gtest.h>
#include <png.h>

#include <cstring>
#include <random>

#include "common/errors.h"

namespace korvo::raster {
namespace {

uint32_t& At(Pixels& pixels, int x, int y) {
  return *reinterpret_cast<uint32_t*>(pixels.Row(y) + 4 * x);
}

// `count` colours, 0xAABBGGRR, strewn over a picture whose rows come in bands of three.
Pixels Strewn(int width, int height, const std::vector<uint32_t>& colors) {
  std::mt19937 random(static_cast<unsigned>(width + height));
  Pixels pixels(width, height);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      At(pixels, x, y) = y % 3 ? At(pixels, x, y - 1) : colors[random() % colors.size()];
    }
  }
  return pixels;
}

std::vector<uint32_t> Grays(int step) {
  std::vector<uint32_t> colors;
  for (uint32_t gray = 0; gray < 256; gray += step) colors.push_back(0xFF000000 | gray * 0x10101);
  return colors;
}

std::vector<uint32_t> Many(int count, uint32_t alpha) {
  std::vector<uint32_t> colors;
  for (int i = 0; i < count; ++i) colors.push_back(alpha << 24 | (i * 2654435761u & 0xFFFFFF));
  return colors;
}

TEST(EncodePng, WritesTheSmallestExactForm) {
  struct Case {
    const char* what;
    std::vector<uint32_t> colors;
    int bits, type;
  };
  const Case cases[] = {
      {"black and white", {0xFF000000, 0xFFFFFFFF}, 1, PNG_COLOR_TYPE_GRAY},
      {"one grey", {0xFF808080}, 1, PNG_COLOR_TYPE_PALETTE},
      {"two colours", {0xFF0000FF, 0xFFFFFFFF}, 1, PNG_COLOR_TYPE_PALETTE},
      {"black on nothing", {0xFF000000, 0}, 1, PNG_COLOR_TYPE_PALETTE},
      {"four greys", Grays(85), 2, PNG_COLOR_TYPE_GRAY},
      {"sixteen greys", Grays(17), 4, PNG_COLOR_TYPE_GRAY},
      {"all greys", Grays(1), 8, PNG_COLOR_TYPE_GRAY},
      {"256 colours", Many(256, 255), 8, PNG_COLOR_TYPE_PALETTE},
      {"257 colours", Many(257, 255), 8, PNG_COLOR_TYPE_RGB},
      {"many and clear",
       [] {
         auto colors = Many(300, 255);
         colors.push_back(0);
         return colors;
       }(),
       8, PNG_COLOR_TYPE_RGBA},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    Pixels pixels = Strewn(101, 60, c.colors);
    const std::vector<uint8_t> file = EncodePng(pixels, 300, 150);
    ASSERT_GT(file.size(), 33u);
    EXPECT_EQ(file[24], c.bits);
    EXPECT_EQ(file[25], c.type);

    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    ASSERT_TRUE(png_image_begin_read_from_memory(&image, file.data(), file.size()));
    image.format = PNG_FORMAT_RGBA;
    std::vector<uint8_t> judged(PNG_IMAGE_SIZE(image));
    ASSERT_TRUE(png_image_finish_read(&image, nullptr, judged.data(), 0, nullptr));
    ASSERT_EQ(judged.size(), 101u * 60 * 4);
    EXPECT_EQ(std::memcmp(judged.data(), pixels.Row(0), judged.size()), 0);

    const Pixels ours = DecodeImage(file);
    ASSERT_EQ(ours.Size(), pixels.Size());
    EXPECT_EQ(std::memcmp(ours.Row(0), pixels.Row(0), judged.size()), 0);
  }
}

TEST(EncodePng, RefusesNoPicture) { EXPECT_THROW(EncodePng({}), InvalidOperationException); }

}  // namespace
}  // namespace korvo::raster
