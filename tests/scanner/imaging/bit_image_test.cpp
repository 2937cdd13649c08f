/*
 * Checks an image that packs 64 pixels into each word against the same operations done pixel by
 * pixel on a grey image. Noise supplies the pixels and ExpectSame compares every bit, so a slip at
 * a word border shows up. The grey image is changed only at the end, after the comparisons that
 * need it as it was.
 */
#include "scanner/imaging/bit_image.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace korvo::scanner {
namespace {

// A third of the pixels is dark.
GrayImage Noise(int width, int height) {
  GrayImage image(width, height);
  std::mt19937 random(1);
  std::ranges::generate(image.Data(), [&] { return random() % 3 == 0 ? 0 : 255; });
  return image;
}

// Bits behind the last pixel count too: they have to be light.
void ExpectSame(const BitImage& bits, const GrayImage& expected) {
  ASSERT_EQ(bits.Width(), expected.Width());
  ASSERT_EQ(bits.Height(), expected.Height());
  for (int y = 0; y < bits.Height(); ++y) {
    for (int x = 0; x < 64 * bits.Words(); ++x) {
      // The lowest bit of a word is its leftmost pixel, and a set bit is dark.
      const bool isDark = bits.Row(y)[x / 64] >> x % 64 & 1;
      ASSERT_EQ(isDark, expected.GetPixel(x, y) == 0) << x << ", " << y;
    }
  }
}

TEST(BitImage, HoldsWhatItsPixelsDo) {
  // These widths lie on both sides of a full word, and the heights vary with them, since the
  // columns become rows below.
  for (const int width : {1, 15, 63, 64, 65, 150, 381}) {
    const int height = 431 - width;
    GrayImage image = Noise(width, height);
    const BitImage bits(image);
    ExpectSame(bits, image);
    EXPECT_EQ(bits.ToGray(), image);

    GrayImage columns(height, width);
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) columns.Row(x)[y] = image.Row(y)[x];
    }
    ExpectSame(bits.Columns(), columns);

    for (const int left : {0, width / 3}) {
      GrayImage part(width - left, height - 20);
      for (int y = 0; y < part.Height(); ++y) {
        std::copy_n(image.Row(y + 7) + left, part.Width(), part.Row(y));
      }
      ExpectSame(bits.Crop({left, 7, part.Width(), part.Height()}), part);
    }

    for (const int side : {3, 4}) {
      // Sizes are rounded up, so 150 pixels by 4 give 38 blocks, the last of them with two columns
      // of real pixels; what lies beyond the edge counts as light.
      GrayImage small((width + side - 1) / side, (height + side - 1) / side);
      for (int y = 0; y < small.Height(); ++y) {
        for (int x = 0; x < small.Width(); ++x) {
          int dark = 0;
          for (int i = 0; i < side * side; ++i) {
            dark += image.GetPixel(side * x + i % side, side * y + i / side) == 0;
          }
          // Four dark pixels suffice for either side, of 9 as of 16.
          small.Row(y)[x] = dark >= 4 ? 0 : 255;
        }
      }
      ExpectSame(bits.Shrink(side), small);
    }

    const Raster<uint16_t> blocks = bits.CountBlocks();
    for (int y = 0; y < height; y += 16) {
      for (int x = 0; x < width; x += 16) {
        int dark = 0;
        // A block that is all dark counts 256, one more than a byte could hold.
        for (int i = 0; i < 256; ++i) dark += image.GetPixel(x + i % 16, y + i / 16) == 0;
        EXPECT_EQ(blocks.Row(y / 16)[x / 16], dark);
      }
    }

    BitImage whitened = bits;
    // The end is exclusive here as in Whiten and Blacken. With a width of 381 the range from 95 to
    // 381 crosses several words; with a width of 1 the one to blacken is empty.
    std::fill(image.Row(5) + width / 4, image.Row(5) + width, 255);
    whitened.Whiten(5, width / 4, width);
    ExpectSame(whitened, image);
    std::fill(image.Row(5) + width / 3, image.Row(5) + width / 2, 0);
    whitened.Blacken(5, width / 3, width / 2);
    ExpectSame(whitened, image);
  }
}

}  // namespace
}  // namespace korvo::scanner
