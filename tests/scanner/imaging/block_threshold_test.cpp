/*
 * Checks the step that turns a grey picture into black and white by the contrast of its
 * surroundings. WrongModules compares the outcome with the true modules of a QR Code, over sizes
 * from 2 to 40 pixels, clean and worn. Other tests make sure that paper without a symbol stays
 * mostly light, that empty and tiny images pass through, and that extremely long ones do not take
 * long.
 */
#include "scanner/imaging/block_threshold.h"

#include <gtest/gtest.h>

#include <ctime>

#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

constexpr int kQrCode = 58;

int WrongModules(const peers::GrayPicture& picture, const std::vector<std::vector<bool>>& modules,
                 double moduleSize, int quietZone) {
  const GrayImage binary =
      GrayFilters::BlockContrast(GrayImage(picture.pixels, picture.width)).Threshold();
  int wrong = 0;
  for (size_t y = 0; y < modules.size(); ++y) {
    for (size_t x = 0; x < modules[y].size(); ++x) {
      // Only the pixel in the middle of each module is asked, so soft edges do no harm. With
      // modules of 3.7 pixels and a quiet zone of 4, the first middle is 4.5 * 3.7 = 16.65, thus
      // pixel 16.
      const int px = static_cast<int>((x + quietZone + 0.5) * moduleSize);
      const int py = static_cast<int>((y + quietZone + 0.5) * moduleSize);
      wrong += (binary.Row(py)[px] == 0) != modules[y][x];
    }
  }
  return wrong;
}

TEST(BlockThreshold, KeepsModulesOfAllSizesInShadowBlurAndNoise) {
  const auto modules = peers::ZintModules({.symbology = kQrCode}, "Block threshold");
  for (const double size : {2.0, 3.7, 9.0, 40.0}) {
    const auto clean = peers::DrawZint({.symbology = kQrCode}, "Block threshold", size, 4);
    EXPECT_EQ(WrongModules(clean, modules, size, 4), 0) << size;
    const auto blurred = peers::Blur(clean, 0.25 * size);
    // Noise comes last, as blur would smooth it away.
    const auto worn = peers::AddNoise(peers::Shade(blurred, 0.25), 2, 1);
    EXPECT_EQ(WrongModules(worn, modules, size, 4), 0) << size;
  }
}

TEST(BlockThreshold, FindsNothingOnPlainPaper) {
  const auto paper = peers::AddNoise(peers::Shade(peers::GrayPicture(301, 203, 230), 0.7), 2, 1);
  const GrayImage binary =
      GrayFilters::BlockContrast(GrayImage(paper.pixels, paper.width)).Threshold();
  EXPECT_LT(std::ranges::count(binary.Data(), 0), 301 * 203 / 2);
  EXPECT_TRUE(GrayFilters::BlockContrast(GrayImage()).Threshold().IsEmpty());
  EXPECT_EQ(GrayFilters::BlockContrast(GrayImage(1, 1, 7)).Threshold().Size(), Size(1, 1));
}

// Far from a symbol noise has more contrast than anything near it.
TEST(BlockThreshold, TakesNoiseOnPaperForPaper) {
  peers::GrayPicture page(1200, 1200);
  peers::Paste(page, peers::DrawZint({.symbology = kQrCode}, "Block threshold", 6, 4), 40, 40);
  page = peers::AddNoise(peers::Recolor(page, 60, 190), 10, 1);
  const GrayImage binary =
      GrayFilters::BlockContrast(GrayImage(page.pixels, page.width)).Threshold();
  // The symbol lies near the top, so the lower half is bare paper: of its 720000 pixels fewer than
  // 720 may turn dark.
  const auto half = binary.Data().size() / 2;
  EXPECT_LT(std::ranges::count(binary.Data().subspan(half), 0), half / 1000);
}

TEST(BlockThreshold, TakesNoLongerForLongImages) {
  const std::clock_t start = std::clock();
  // Images one pixel wide or high have as many blocks in a row as their area allows, where work
  // that grows with the square of the length would show.
  for (const Size size : {Size{1, 1'000'000}, Size{1'000'000, 1}}) {
    const GrayImage plain(size.width, size.height, 200);
    EXPECT_EQ(GrayFilters::BlockContrast(plain).Threshold().Size(), size);
  }
  // This is processor time, so waiting for other programs does not count.
  EXPECT_LT(std::clock() - start, 6 * CLOCKS_PER_SEC);
}

}  // namespace
}  // namespace korvo::scanner
