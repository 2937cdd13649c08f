#include "scanner/imaging/streaks.h"

#include <gtest/gtest.h>

#include "tests/support/gray_image.h"
#include "tests/support/pages.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

using peers::GrayPicture;

// Dust takes light away: what is darker stays as it is.
void AddStreak(GrayPicture& page, int x, int shade) {
  for (int y = 0; y < page.height; ++y) {
    page.At(x, y) = static_cast<uint8_t>(std::min<int>(page.At(x, y), shade + y * 7 % 10));
  }
}

TEST(Streaks, GoWithoutATrace) {
  GrayPicture page = peers::TextPage(500, 400);
  peers::Paste(page, peers::DrawZint({.height = 40}, "beside", 2, 10), 100, 100);
  const int bar = 120;
  ASSERT_EQ(page.At(bar, 120), 0);
  for (const int x : {0, 40, bar - 3, bar - 1, bar + 1, 499}) {
    for (const int shade : {60, 200}) {
      for (const int degrees : {0, 90}) {
        GrayPicture dusty = page;
        AddStreak(dusty, x, shade);
        const auto clean = WithoutStreaks(ToImage(peers::Turn(dusty, degrees)));
        ASSERT_TRUE(clean.has_value()) << x << " as dark as " << shade;
        // Grey edges of letters may become lighter.
        const GrayImage before = ToImage(peers::Turn(page, degrees));
        int changed = 0;
        for (size_t i = 0; i < before.Data().size(); ++i) {
          changed += (before.Data()[i] < 128) != (clean->Data()[i] < 128);
        }
        EXPECT_LE(changed, 12) << x << " as dark as " << shade;
      }
    }
  }
}

// A bar between two pixels has half of its ink in each. The next bar may begin right behind the
// streak, with a grey pixel.
TEST(Streaks, LeaveTheOtherHalfOfABar) {
  constexpr int kBar = 30, kShade = 75, kHalf = 128;
  for (const int streak : {kBar, kBar + 1}) {
    for (const uint8_t next : {255, 150}) {
      const int way = streak == kBar ? -1 : 1;
      GrayPicture page(60, 40);
      peers::Paste(page, GrayPicture(2, 20, kHalf), kBar, 10);
      peers::Paste(page, GrayPicture(1, 20, next), streak + way, 10);
      peers::Paste(page, GrayPicture(1, 20, 0), streak + 2 * way, 10);
      peers::Paste(page, GrayPicture(1, 40, kShade), streak, 0);
      const auto clean = WithoutStreaks(ToImage(page));
      ASSERT_TRUE(clean.has_value());
      for (const int x : {kBar, kBar + 1}) {
        EXPECT_NEAR(clean->Row(20)[x], kHalf, 1) << streak << " beside " << int{next};
        EXPECT_EQ(clean->Row(5)[x], 255) << streak;
      }
    }
  }
}

// Bars may fill a picture from one end to the other. Programs that make one smaller leave fine ones
// hardly lighter than wide ones.
TEST(Streaks, AreNoBars) {
  for (const double module : {1.0, 1.4, 2.0, 3.0}) {
    const GrayPicture bars = peers::Resize(peers::DrawZint({.height = 40}, "filled", 1, 0), module);
    for (const GrayPicture& picture :
         {bars, peers::Recolor(bars, 60, 190), peers::Blur(bars, 0.45 * module),
          peers::Blur(bars, 0.7 * module)}) {
      const GrayImage image = ToImage(picture);
      EXPECT_EQ(WithoutStreaks(image).value_or(image), image) << module;
    }
  }
}

}  // namespace
}  // namespace korvo::scanner
