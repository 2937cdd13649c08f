#include "scanner/imaging/display_grid.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "tests/support/gray_image.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

using peers::GrayPicture;

// Lines may fall between the camera's pixels, and then look different from one to the next.
TEST(DisplayGrid, GoesFromPhotographs) {
  GrayPicture page(300, 200);
  peers::Paste(page, peers::DrawZint({.height = 40}, "display", 2, 10), 20, 40);
  for (const double pitch : {2.5, 2.7, 4.0, 11.3}) {
    for (const bool areRowsAlone : {false, true}) {
      GrayPicture display = page;
      const auto isLine = [&](int place) { return std::fmod(place, pitch) < pitch / 4; };
      for (int y = 0; y < page.height; ++y) {
        for (int x = 0; x < page.width; ++x) {
          if (isLine(y) || (isLine(x) && !areRowsAlone)) display.At(x, y) /= 2;
        }
      }
      const auto clean = WithoutDisplayGrid(ToImage(peers::Blur(display, pitch / 8)));
      ASSERT_TRUE(clean.has_value()) << pitch;
      int changed = 0;
      for (size_t i = 0; i < page.pixels.size(); ++i) {
        changed += (page.pixels[i] < 128) != (clean->Data()[i] < 128);
      }
      EXPECT_LE(changed, page.width * page.height / 50) << pitch;
    }
  }
}

// Nothing but the bars of a symbol whose characters are all the same, as somebody cut it out.
TEST(DisplayGrid, IsNoneOfBars) {
  const GrayPicture bars = peers::DrawZint({.height = 40}, "00000000000000000000", 2, 0);
  for (const GrayPicture& picture : {bars, peers::Recolor(bars, 60, 190), peers::Blur(bars, 1)}) {
    EXPECT_FALSE(WithoutDisplayGrid(ToImage(picture)).has_value());
  }
}

// Light on dark, with a speck of dust between the rows.
TEST(DisplayGrid, IsNoneOfSymbolsInATable) {
  constexpr int kPitch = 24, kMicroQr = 97;
  GrayPicture page(5 * kPitch, 8 * kPitch);
  for (int y = 0; y < page.height; y += kPitch) {
    for (int x = 0; x < page.width; x += kPitch) {
      peers::Paste(page, peers::DrawZint({.symbology = kMicroQr}, "12345", 1, 0), x, y);
    }
  }
  for (uint8_t& pixel : page.pixels) pixel = 255 - pixel;
  for (int y = 0; y < page.height; ++y) page.At(20, y) = std::max<uint8_t>(page.At(20, y), 60);
  EXPECT_FALSE(WithoutDisplayGrid(ToImage(page)).has_value());
}

}  // namespace
}  // namespace korvo::scanner
