/*
 * Draws linear symbols on synthetic pages and checks the places that RegionFinder records for
 * them. ExpectIsSymbol compares one place with the drawn symbol by angle and size, whereas
 * HasPlaceOf asks whether some place has about the right size; neither looks at the position. The
 * pages range from text and photos through touching labels, tables and frames to images with
 * nothing to find.
 */
#include "scanner/shapes/region_finder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "scanner/imaging/geometry.h"
#include "tests/support/gray_image.h"
#include "tests/support/pages.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

// Whether the place holds the symbol's bars and little else.
void ExpectIsSymbol(const BarPlace& place, double degrees, const peers::GrayPicture& symbol) {
  constexpr int kQuietZone = 30, kTolerance = 16;
  const double width = symbol.width - 2 * kQuietZone, height = symbol.height - 2 * kQuietZone;
  // The place's angle is a quarter turn ahead of the symbol's, so an upright symbol is expected at
  // 90 degrees.
  EXPECT_LT(Geometry::AngleDifference(place.angle, (degrees + 90) * M_PI / 180), 0.1) << degrees;
  EXPECT_GT(place.Width(), width - kTolerance) << degrees;
  EXPECT_GT(place.Length(), height - kTolerance) << degrees;
  // The lower bounds alone would accept a place as large as the page; this one limits its area to
  // six times that of the bars.
  EXPECT_LT(place.Width() * place.Length(), 6 * width * height) << degrees;
}

TEST(RegionFinder, TellsASymbolFromThePage) {
  const auto symbol = peers::DrawZint({.height = 40}, "REGION 123", 3);
  for (const auto& empty : {peers::TextPage(1600, 1200), peers::PhotoPage(1600, 1200)}) {
    for (int degrees = 0; degrees < 180; degrees += 20) {
      auto page = empty;
      peers::Paste(page, peers::Turn(symbol, degrees), 620, 340);
      // The symbol has to be the first record, ahead of anything found in the text or photo. With
      // no record, at() throws and the test fails.
      ExpectIsSymbol(RegionFinder(ToImage(page)).Records().at(0), degrees, symbol);
    }
  }
}

TEST(RegionFinder, PartsTheLabelsOfAColumn) {
  const auto symbol = peers::DrawZint({.height = 15}, "REGION 123", 3);
  constexpr int kLabels = 12;
  peers::GrayPicture page(600, kLabels * symbol.height);
  // Labels follow each other without a gap, so only their own margins and text part the bars.
  for (int i = 0; i < kLabels; ++i) peers::Paste(page, symbol, 50, i * symbol.height);
  const RegionFinder finder(ToImage(page));
  // Must stop the test here, as the loop below indexes the records. More places than labels are
  // allowed, but only behind the labels.
  ASSERT_GE(finder.Records().size(), kLabels);
  for (int i = 0; i < kLabels; ++i) ExpectIsSymbol(finder.Records()[i], 0, symbol);
}

// Its upright lines run past all labels, close to their bars.
TEST(RegionFinder, PartsTheLabelsOfATable) {
  const auto symbol = peers::DrawZint({.height = 15}, "REGION 123", 3);
  constexpr int kColumns = 2, kRows = 5, kLine = 3, kText = 20;
  const int width = symbol.width + kLine, height = symbol.height + kText + kLine;
  peers::GrayPicture page(kColumns * width + kLine, kRows * height + kLine, 0);
  for (int i = 0; i < kColumns * kRows; ++i) {
    // Fills row by row: with two columns, i = 3 lands in column 1 of row 1.
    const int x = kLine + i % kColumns * width, y = kLine + i / kColumns * height;
    peers::Paste(page, peers::GrayPicture(width - kLine, height - kLine), x, y);
    peers::Paste(page, symbol, x, y);
  }
  const RegionFinder finder(ToImage(page));
  ASSERT_GE(finder.Records().size(), kColumns * kRows);
  for (int i = 0; i < kColumns * kRows; ++i) ExpectIsSymbol(finder.Records()[i], 0, symbol);
}

// The part of a symbol that is so high, without its quiet zones and text.
peers::GrayPicture DrawBars(int height) {
  constexpr int kQuietZone = 20;
  const auto symbol = peers::DrawZint({.height = 100}, "REGION 123", 2);
  peers::GrayPicture bars(symbol.width - 2 * kQuietZone, height);
  // Negative offsets push the left margin and the top 20 rows off the picture, and its size cuts
  // off the rest.
  peers::Paste(bars, symbol, -kQuietZone, -20);
  return bars;
}

bool HasPlaceOf(const peers::GrayPicture& bars, const peers::GrayPicture& page) {
  const std::vector<BarPlace> places = RegionFinder(ToImage(page)).Records();
  return std::ranges::any_of(places, [&](const BarPlace& place) {
    return std::abs(place.Width() - bars.width) < 16 && std::abs(place.Length() - bars.height) < 16;
  });
}

TEST(RegionFinder, FindsLowBarsBesideTheLineOfAFrame) {
  const auto bars = DrawBars(12);
  // Eight shifts of one pixel bring the drawing into every alignment with a grid of 8. The frame
  // line stays 5 rows above the bars throughout.
  for (int y = 0; y < 8; ++y) {
    peers::GrayPicture page(bars.width + 80, 80);
    peers::Paste(page, peers::GrayPicture(page.width, 1, 0), 0, 20 + y);
    peers::Paste(page, bars, 40, 25 + y);
    EXPECT_TRUE(HasPlaceOf(bars, page)) << y;
  }
}

// So near that all are one patch at first.
TEST(RegionFinder, TakesNoHighSymbolBesideLowOnesForTheLinesOfAFrame) {
  const auto high = DrawBars(56), low = DrawBars(20);
  for (int y = 0; y < 8; ++y) {
    peers::GrayPicture page(3 * (high.width + 20) + 40, 120);
    for (int i = 0; i < 3; ++i) {
      peers::Paste(page, i == 0 ? high : low, 20 + i * (high.width + 20), 20 + y);
    }
    const std::vector<BarPlace> places = RegionFinder(ToImage(page)).Records();
    ASSERT_FALSE(places.empty());
    // The low symbols are 20 high, so a place cut down to their height fails the limit of 40.
    EXPECT_GT(places[0].Length(), high.height - 16) << y;
    // Wider than three symbols without the gaps of 20 between them, so the first place must span
    // the whole row.
    EXPECT_GT(places[0].Width(), 3 * high.width) << y;
  }
}

TEST(RegionFinder, FindsNothingOnEmptyAndTinyImages) {
  EXPECT_TRUE(RegionFinder(GrayImage()).Records().empty());
  EXPECT_TRUE(RegionFinder(GrayImage(1, 1, 0)).Records().empty());
  EXPECT_TRUE(RegionFinder(GrayImage(3000, 2, 90)).Records().empty());
  EXPECT_TRUE(RegionFinder(GrayImage(500, 400, 255)).Records().empty());
}

}  // namespace
}  // namespace korvo::scanner
