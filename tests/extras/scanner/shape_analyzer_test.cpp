/*
 * Draws barcodes with the Zint helper, turns them, pastes them into pages of text and binarizes
 * the result, then checks what ShapeAnalyzer finds there. A found shape carries an oriented box
 * and an upright crop, and the tests compare both with the symbol that was drawn. The box also
 * goes into QuietZoneMeter together with the source image. BarTexture and OrientedBox are tested
 * by themselves, on small pictures whose answers can be worked out by hand.
 */
#include "extras/scanner/shape_analyzer.h"

#include <gtest/gtest.h>

#include <cmath>

#include "extras/scanner/bar_grouping.h"
#include "extras/scanner/more_gray_image_ops.h"
#include "scanner/imaging/geometry.h"
#include "tests/support/pages.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

// A pixel equal to the threshold turns light: at 128, a value of 127 becomes 0 and 128 becomes
// 255. CleanColumns counts exact zeros, so it needs crops of such two-valued images.
GrayImage Binarize(const peers::GrayPicture& picture, int threshold = 128) {
  GrayImage image(picture.pixels, picture.width);
  for (uint8_t& pixel : image.Data()) pixel = pixel < threshold ? 0 : 255;
  return image;
}

// The share of columns that are nearly all dark or all light.
double CleanColumns(const GrayImage& crop) {
  int clean = 0;
  for (int x = 0; x < crop.Width(); ++x) {
    int dark = 0;
    for (int y = 0; y < crop.Height(); ++y) dark += crop.GetPixel(x, y) == 0;
    // In a crop 80 high, a column counts with at most 8 or at least 72 dark pixels. Bars left
    // slanting would cross many columns in part and lower the share.
    clean += dark <= 0.1 * crop.Height() || dark >= 0.9 * crop.Height();
  }
  return static_cast<double>(clean) / crop.Width();
}

TEST(ShapeAnalyzer, StraightensSymbolsAtAnyAngle) {
  const auto symbol = peers::DrawZint({.height = 40}, "SHAPES 2024", 4);
  // Steps of 7 from 0 to 357 give 52 angles, few of them simple. The expected angle reaches 447
  // degrees, so it is compared through AngleDifference, not by subtraction.
  for (int degrees = 0; degrees < 360; degrees += 7) {
    const GrayImage image = Binarize(peers::Turn(symbol, degrees));
    const ShapeAnalyzer analyzer(image);
    ASSERT_EQ(analyzer.Shapes().size(), 1u) << degrees;
    const Shape& shape = analyzer.Shapes()[0];
    // Upright bars stand at 90 degrees.
    const double off = Geometry::AngleDifference(shape.box.angle, (degrees + 90) * M_PI / 180);
    EXPECT_LT(off * 180 / M_PI, 1) << degrees;
    EXPECT_GE(CleanColumns(shape.crop), 0.8) << degrees;
    // The light margin is 40 pixels on either side, ten times the 4 given to DrawZint. The crop
    // should span the bars without it.
    EXPECT_NEAR(shape.crop.Width(), symbol.width - 2 * 40, 6) << degrees;
  }
}

TEST(ShapeAnalyzer, TellsSymbolsFromTextAndFromEachOther) {
  auto page = peers::TextPage(1500, 1200);
  const auto first = peers::DrawZint({.height = 40}, "FIRST-1", 2);
  const auto second = peers::DrawZint({.height = 40}, "SECOND-22", 2);
  const auto framed =
      peers::DrawZint({.symbology = 89, .height = 40}, "0123456789012", 3);  // ITF-14
  peers::Paste(page, peers::Turn(first, 30), 100, 100);
  peers::Paste(page, second, 700, 120);
  // The same symbol again, right below the first. Joined into one shape, the two would be far
  // higher than the 80 asked for below, and the search would fail.
  peers::Paste(page, second, 700, 120 + second.height);
  // Clears the text behind the framed symbol and 20 pixels to its left and right, since 580 is 600
  // - 20 and the width grows by 40.
  peers::Paste(page, peers::GrayPicture(framed.width + 40, framed.height), 580, 700);
  peers::Paste(page, framed, 600, 700);
  const ShapeAnalyzer analyzer(Binarize(page));

  // One match is enough. The angle may be off by 0.02 radians, a little over one degree, and each
  // side by less than 8 pixels.
  const auto found = [&](double degrees, int width, int height) {
    for (const Shape& shape : analyzer.Shapes()) {
      if (Geometry::AngleDifference(shape.box.angle, degrees * M_PI / 180) < 0.02 &&
          std::abs(shape.crop.Width() - width) < 8 && std::abs(shape.crop.Height() - height) < 8) {
        return true;
      }
    }
    return false;
  };
  EXPECT_TRUE(found(120, first.width - 40, 80));
  EXPECT_TRUE(found(90, second.width - 40, 80));
  EXPECT_TRUE(found(90, framed.width, framed.height - 60)) << "with its frame";
  EXPECT_LE(analyzer.Shapes().size(), 20u);
}

TEST(ShapeAnalyzer, FindsNothingWhereNothingIs) {
  EXPECT_TRUE(ShapeAnalyzer(GrayImage()).Shapes().empty());
  EXPECT_TRUE(ShapeAnalyzer(GrayImage(300, 200, 255)).Shapes().empty());
  EXPECT_TRUE(ShapeAnalyzer(GrayImage(300, 200, 0)).Shapes().empty());
  GrayImage chequered(400, 400, 255);
  for (int y = 0; y < 400; ++y) {
    // Odd rows start one pixel later, so dark pixels meet only at their corners: edges everywhere,
    // but no bar.
    for (int x = y % 2; x < 400; x += 2) chequered.Row(y)[x] = 0;
  }
  EXPECT_TRUE(ShapeAnalyzer(chequered).Shapes().empty());
}

TEST(BarTexture, TellsBarsFromWhatIsNot) {
  const GrayImage bars = Binarize(peers::DrawZint({.height = 30}, "TEXTURE", 3, 0));
  EXPECT_TRUE(BarTexture::IsBarTexture(bars));
  // The same bars lying down must fail, so a caller has to turn a piece upright before asking.
  EXPECT_FALSE(BarTexture::IsBarTexture(GrayImageOps::RotateQuarterLeft(bars)));
  EXPECT_FALSE(BarTexture::IsBarTexture(Binarize(peers::TextPage(400, 120))));
  EXPECT_FALSE(BarTexture::IsBarTexture(Binarize(peers::HatchingPage(400, 120))));
}

TEST(OrientedBox, CropsUprightAndRoundsOutsideToFill) {
  // A sloping bar 4 wide and 21 long.
  GrayImage image(40, 40, 255);
  std::vector<Point> bar;
  for (int i = 0; i <= 20; ++i) {
    // Both coordinates shift by i along the bar, while j moves them apart. The steps leave gaps
    // between the pixels, which the crop has to cope with.
    for (int j = 0; j < 4; ++j) bar.push_back({10 + i + j, 10 + i - j});
  }
  for (const Point p : bar) image.Row(p.y)[p.x] = 0;
  const OrientedBox box = OrientedBox::Fit(bar, M_PI / 4);
  EXPECT_NEAR(box.Length(), 20 * std::sqrt(2), 1e-9);
  EXPECT_NEAR(box.Width(), 3 * std::sqrt(2), 1e-9);
  const auto crop = box.Crop(image, 1, 255);
  // The width of 4.24 gives 4 columns plus a margin of 1 on each side; the length of 28.28 gives
  // 28 rows and gets no margin.
  EXPECT_EQ(crop.Size(), (Size{4 + 1 + 1, 28}));
  EXPECT_EQ(box.Corners(), (std::array<Point, 4>{{{13, 7}, {33, 27}, {10, 10}, {30, 30}}}));
  OrientedBox far = box;
  // A box reaching thousands of pixels beyond a 40 by 40 image gives an empty crop, not a huge
  // one.
  far.alongMax += 5000;
  EXPECT_TRUE(far.Crop(image, 0, 255).IsEmpty());
}

TEST(QuietZoneMeter, CountsLightColumnsOnBothSides) {
  const auto symbol = peers::DrawZint({.height = 40}, "QUIET", 2);
  for (const double degrees : {0.0, 25.0, 90.0, 120.0, 180.0, 300.0}) {
    auto page = peers::GrayPicture(symbol.width + 160, 240);
    peers::Paste(page, symbol, 80, 80);
    // Something dark 30 pixels left of the first bar and 60 right of the last one.
    peers::Paste(page, peers::GrayPicture(6, 240, 0), 80 + 20 - 36, 0);
    // The first bar starts at x = 100 and the left stripe covers 64 to 69, which leaves columns 70
    // to 99 light: 30 of them. This stripe starts 60 columns after the last bar ends.
    peers::Paste(page, peers::GrayPicture(6, 240, 0), 80 + symbol.width - 20 + 60, 0);
    const GrayImage source = Binarize(peers::Turn(page, degrees));
    const ShapeAnalyzer analyzer(source);
    ASSERT_FALSE(analyzer.Shapes().empty()) << degrees;
    const auto [before, after] = QuietZoneMeter::Measure(analyzer.Shapes()[0].box, source);
    // Turning the page can swap which side counts as before, so the smaller and larger counts are
    // compared.
    EXPECT_NEAR(std::min(before, after), 30, 3) << degrees;
    EXPECT_NEAR(std::max(before, after), 60, 3) << degrees;
  }
}

}  // namespace
}  // namespace korvo::scanner
