#include "scanner/imaging/plain_noise.h"

#include <gtest/gtest.h>

#include <string>

#include "tests/support/gray_image.h"
#include "tests/support/read_picture.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

using peers::GrayPicture;

constexpr int kDark = 40;

bool IsNoise(const GrayPicture& picture) { return IsPlainNoise(ToImage(picture)); }

TEST(PlainNoise, IsWhatACoveredLensSees) {
  const GrayPicture cover(640, 480, kDark);
  EXPECT_TRUE(IsNoise(cover));
  EXPECT_TRUE(IsNoise(peers::AddNoise(cover, 1, 1)));
  EXPECT_TRUE(IsNoise(peers::AddNoise(peers::Shade(cover, 0.7), 4, 2)));
}

TEST(PlainNoise, HidesNoSymbolThatIsRead) {
  constexpr int kQr = 58, kDataMatrix = 71;
  for (const int symbology : {kQr, kDataMatrix}) {
    GrayPicture page(640, 480);
    peers::Paste(page, peers::DrawZint({.symbology = symbology}, "faint", 6), 200, 100);
    // As much as three standard deviations of the noise.
    const GrayPicture faint = peers::AddNoise(peers::Recolor(page, kDark - 15, kDark), 5, 3);
    EXPECT_FALSE(IsNoise(faint));
    EXPECT_EQ(ScanPicture(faint).size(), 1) << "symbology " << symbology;
  }
}

// A picture may be cut so close that it shows no paper.
TEST(PlainNoise, IsNoSymbolThatFillsThePicture) {
  constexpr int kCodabar = 18, kQr = 58;
  const GrayPicture bars =
      peers::DrawZint({.symbology = kCodabar, .height = 42}, "A7948749302779B", 1.8, 1);
  for (const uint32_t seed : {1, 2, 3, 4, 5}) {
    EXPECT_FALSE(IsNoise(peers::AddNoise(peers::Recolor(bars, 33, 57), 7, seed)));
  }
  // Single pixels of black and white have as little to do with each other as those of noise.
  std::string text;
  for (int i = 1; i < 650; ++i) text += std::to_string(i * i * i);
  const GrayPicture fine = peers::DrawZint({.symbology = kQr}, text, 1, 0);
  EXPECT_FALSE(IsNoise(peers::Recolor(fine, 100, 200)));
}

}  // namespace
}  // namespace korvo::scanner
