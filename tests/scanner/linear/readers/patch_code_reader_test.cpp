/*
 * Draws patch codes, four thick or thin bars one above the other, and checks that the scanner
 * finds them on sheets and labels and nowhere else. Draw makes the patch from a string of W and N,
 * SheetWith lays it on a letter page with rows of grey words, and peers::Turn and AddNoise wear
 * the result. ScanPicture then reads the picture, mostly both among all types and with PatchCode
 * alone, since the two may judge a place differently.
 */
#include <gtest/gtest.h>

#include "tests/support/read_picture.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

// Four bars above each other, each as thick as the letter says: 0.2 and 0.08 inches.
peers::GrayPicture Draw(std::string_view bars, double dotsPerInch, double length = 2) {
  // Adding a half before the cut rounds to the nearest pixel.
  const auto dots = [&](double inches) { return static_cast<int>(inches * dotsPerInch + 0.5); };
  // The height fits two wide and two narrow bars with three spaces: 0.4 + 0.16 + 0.24 = 0.8
  // inches. Bars in another mixture would need another height.
  peers::GrayPicture patch(dots(length), dots(0.8));
  double y = 0;
  for (const char bar : bars) {
    const double height = bar == 'W' ? 0.2 : 0.08;
    // The height is the difference of two rounded edges, so errors don't add up down the patch. At
    // 60 dots per inch the narrow bars of "WWNN" get 4 and 5 pixels for 4.8.
    peers::Paste(patch, peers::GrayPicture(patch.width, dots(y + height) - dots(y), 0), 0, dots(y));
    y += height + 0.08;
  }
  return patch;
}

// A letter page with lines of text below the middle.
peers::GrayPicture SheetWith(const peers::GrayPicture& patch, double dotsPerInch, double x,
                             double y = 0.9) {
  peers::GrayPicture sheet(static_cast<int>(8.5 * dotsPerInch), static_cast<int>(11 * dotsPerInch));
  peers::Paste(sheet, patch, static_cast<int>(x * dotsPerInch), static_cast<int>(y * dotsPerInch));
  // This y counts pixels and hides the parameter, which is in inches.
  for (int y = sheet.height / 2; y + 20 < sheet.height; y += 20) {
    for (int word = 40; word + 40 < sheet.width; word += 45) {
      // Words are 31 to 37 pixels wide, depending on their row, so that the gaps between them
      // don't line up into columns.
      peers::Paste(sheet, peers::GrayPicture(31 + y % 7, 9, 60), word, y);
    }
  }
  return sheet;
}

TEST(PatchCode, IsReadHoweverTheSheetIsTurned) {
  const std::pair<const char*, const char*> patches[] = {
      {"WWNN", "1"}, {"WNNW", "2"}, {"WNWN", "3"}, {"NWWN", "4"}, {"NWNW", "T"}, {"NNWW", "6"}};
  for (const auto& [bars, name] : patches) {
    for (const double x : {0.9, 3.1, 5.5}) {
      const auto sheet = SheetWith(Draw(bars, 100), 100, x);
      for (const int turn : {0, 90, 180, 270}) {
        // Nothing comes out of a feeder quite straight.
        const auto scanned = peers::AddNoise(peers::Turn(sheet, turn + (x > 3 ? 1 : -1)), 6, 1);
        const auto found = ScanPicture(scanned, BarCodeReadType::AllSupportedTypes);
        EXPECT_EQ(Describe(found), "PatchCode " + std::string(name) + "|\n") << x << " " << turn;
        // The angle is told in quarter turns: the one degree that was added or taken away doesn't
        // show.
        for (const DecodeResult& patch : found) EXPECT_EQ(patch.angle, turn);
      }
    }
  }
}

// Where separator sheets have them, there is no room for a quiet zone.
TEST(PatchCode, IsReadAtTheEdgeOfASheet) {
  for (const auto& [bars, name] : {std::pair{"WWNN", "1"}, {"NWWN", "4"}, {"NWNW", "T"}}) {
    // At 75 dots per inch the nearest patch begins 18 pixels below the edge, three times a narrow
    // bar.
    for (const double inches : {0.25, 0.5, 0.75}) {
      for (const int turn : {0, 90, 180, 270}) {
        const auto sheet = peers::Turn(SheetWith(Draw(bars, 75, 7), 75, 0.7, inches), turn);
        for (const auto asked : {BarCodeReadType::AllSupportedTypes, BarCodeReadType::PatchCode}) {
          EXPECT_EQ(Describe(ScanPicture(sheet, asked)), "PatchCode " + std::string(name) + "|\n")
              << inches << " " << turn;
        }
      }
    }
  }
}

// The last bars of a Code 39 symbol stand behind a wide space, where the picture may begin.
TEST(PatchCode, IsNoEndOfACutSymbol) {
  const auto symbol = peers::DrawZint({.symbology = 8, .height = 40}, "KORVO", 3);
  // Moves the cut by one pixel at a time, so that it falls into bars and spaces alike, and leaves
  // at least 41 pixels.
  for (int cut = symbol.width / 2; cut < symbol.width - 40; ++cut) {
    peers::GrayPicture end(symbol.width - cut, symbol.height);
    // The negative offset pushes the left part out of the picture.
    peers::Paste(end, symbol, -cut, 0);
    EXPECT_EQ(Describe(ScanPicture(end)), "") << cut;
    EXPECT_EQ(Describe(ScanPicture(end, BarCodeReadType::PatchCode)), "") << cut;
  }
}

TEST(PatchCode, IsReadAloneAndNeedsItsQuietZones) {
  const auto patch = Draw("WWNN", 60, 1.6);
  const auto read = [&](int quiet) {
    // Black lines above and below bound the quiet zones, with the same white distance on both
    // sides. The patch is 48 pixels high; 55 pixels of white are enough and 35 are not.
    peers::GrayPicture label(patch.width + 60, patch.height + 2 * quiet + 20);
    peers::Paste(label, peers::GrayPicture(label.width, 10, 0), 0, 0);
    peers::Paste(label, peers::GrayPicture(label.width, 10, 0), 0, label.height - 10);
    peers::Paste(label, patch, 30, quiet + 10);
    return Describe(ScanPicture(label, BarCodeReadType::PatchCode));
  };
  EXPECT_EQ(read(55), "PatchCode 1|\n");
  EXPECT_EQ(read(35), "");
}

// No scratch parts them: there are words between, or their bars don't go on.
TEST(PatchCode, IsToldForEachOfTwoAboveEachOther) {
  const auto patch = peers::Turn(Draw("WNWN", 60, 3), 90);
  // The second patch stands below the first, moved sideways by "aside". Turned by 90 degrees,
  // their bars are upright and would continue each other if nothing parted them.
  const auto count = [&](int gap, int aside, bool hasWords) {
    peers::GrayPicture page(patch.width + 150, 2 * patch.height + gap + 40);
    peers::Paste(page, patch, 50, 20);
    peers::Paste(page, patch, 50 + aside, 20 + gap + patch.height);
    for (int x = 40; hasWords && x < page.width - 40; x += 9) {
      // The words fill rows 13 to 19 of the gap, so they touch neither patch when it is 30 high.
      peers::Paste(page, peers::GrayPicture(3 + x % 4, 7, 0), x, 33 + patch.height);
    }
    return ScanPicture(page, BarCodeReadType::PatchCode).size();
  };
  EXPECT_EQ(count(30, 0, true), 2);
  EXPECT_EQ(count(30, 0, false), 2);
  EXPECT_EQ(count(4, 15, false), 2);
}

// Spaces of one width may be a pixel apart then, and more where the picture was turned.
TEST(PatchCode, IsReadWhereBarsWereMovedToWholePixelsAndIsNoPharmacode) {
  for (const double turn : {0, 5, 45}) {
    peers::GrayPicture label(150, 150);
    int x = 50;
    // Wide, narrow, wide, narrow, with spaces of 5, 4 and 5 pixels. The last space is 0 because
    // nothing follows.
    for (const auto& [bar, space] : {std::pair{11, 5}, {4, 4}, {11, 5}, {4, 0}}) {
      peers::Paste(label, peers::GrayPicture(bar, 60, 0), x, 45);
      x += bar + space;
    }
    const auto turned = peers::Turn(label, turn);
    const auto found = ScanPicture(turned, BarCodeReadType::AllSupportedTypes);
    EXPECT_EQ(Describe(found), "PatchCode 3|\n") << turn;
    EXPECT_EQ(Describe(ScanPicture(turned, BarCodeReadType::Pharmacode)), "") << turn;
  }
}

}  // namespace
}  // namespace korvo::scanner
