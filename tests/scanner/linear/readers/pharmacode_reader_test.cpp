#include "scanner/linear/readers/pharmacode_reader.h"

#include <gtest/gtest.h>

#include <random>

#include "scanner/linear/matching/region_scan_line.h"
#include "scanner/scan_pipeline.h"
#include "tests/support/read_picture.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

constexpr int kZintPharmacode = 51;

// What the row through the middle of a picture says, as if a locator had laid it there.
std::string ReadMiddle(const peers::GrayPicture& picture, bool turned = false) {
  ScanContext context(GrayImage(picture.pixels, picture.width));
  // From middle to middle of its pixels.
  const double y = picture.height / 2 + 0.5, right = picture.width - 0.5;
  RegionScanLine line(context, {{{0.5, y}, {right, y}, {right, y}, {0.5, y}}});
  line.lineNumber = 1;
  if (turned) line.Turn();
  return Describe(PharmacodeReader::Read(line));
}

TEST(Pharmacode, ReadsItsNumbers) {
  std::mt19937 random(8);
  for (int i = 0; i < 200; ++i) {
    // Those of three bars and more; the last is sixteen wide ones.
    const std::string number = std::to_string(i == 0   ? 131070
                                              : i < 50 ? 6 + i
                                                       : 7 + random() % 131064);
    const double module = (i % 2 ? 1.8 : 1.2) + random() % 30 / 10.0;
    auto picture = peers::DrawZint({.symbology = kZintPharmacode}, number, module);
    if (i % 2) picture = peers::AddNoise(peers::Blur(picture, 0.6), 8, i);
    EXPECT_EQ(ReadMiddle(picture), "Pharmacode " + number + "|\n");
  }
}

// Who makes a picture smaller may leave a whole pixel at its end where a part of one remained.
TEST(Pharmacode, ReadsFineBarsWhoseLastIsAPixelWider) {
  for (const char* number : {"7", "15", "93", "239", "7084"}) {
    for (const double module : {1.1, 1.3, 1.6}) {
      const auto symbol = peers::Resize(
          peers::DrawZint({.symbology = kZintPharmacode, .height = 40}, number, 1, 0), module);
      peers::GrayPicture page(symbol.width + 40, symbol.height + 40);
      peers::Paste(page, symbol, 20, 20);
      EXPECT_EQ(ReadMiddle(page), std::string("Pharmacode ") + number + "|\n") << module;
    }
  }
}

TEST(Pharmacode, ReadsNothingThatMayBeAnotherNumber) {
  const auto picture = peers::DrawZint({.symbology = kZintPharmacode}, "1234", 3);
  EXPECT_EQ(ReadMiddle(picture, true), "");
  // The margin begins within the symbol.
  peers::GrayPicture cut(picture.width - 45, picture.height);
  peers::Paste(cut, picture, -45, 0);
  EXPECT_EQ(ReadMiddle(cut), "");
  EXPECT_EQ(Describe(ReadPicture(cut, BarCodeReadType::Pharmacode)), "");
  // Bars and spaces of one width, and bars of a Code 93 symbol.
  for (const std::vector<int>& bars : {std::vector{4, 4, 4, 4, 4}, {4, 4, 16}, {12, 4, 4, 8}}) {
    peers::GrayPicture stripes(200, 30);
    int x = 60;
    for (const int bar : bars) {
      peers::Paste(stripes, peers::GrayPicture(bar, 30, 0), x, 0);
      x += bar + 4;
    }
    EXPECT_EQ(ReadMiddle(stripes), "") << bars.back();
  }
}

// Four bars of a Code 128 symbol with narrow spaces. Those beside them are as thin as dust.
TEST(Pharmacode, NeedsQuietZonesHoweverNarrowItsSpacesAre) {
  peers::GrayPicture part(200, 30);
  int x = 40;
  bool isBar = true;
  for (const int width : {3, 6, 3, 12, 3, 6, 6, 3, 12, 3, 6, 3, 6, 12, 3, 6, 6}) {
    if (isBar) peers::Paste(part, peers::GrayPicture(width, 30, 0), x, 0);
    isBar = !isBar;
    x += width;
  }
  EXPECT_EQ(ReadMiddle(part), "");
  EXPECT_EQ(ReadMiddle(part, true), "");
}

// Of few bars these are wider than the symbol is.
TEST(Pharmacode, NeedsNoMoreThanItsQuietZones) {
  const auto read = [](const char* number, double module, int quietZone) {
    const auto picture =
        peers::DrawZint({.symbology = kZintPharmacode, .height = 20}, number, module, quietZone);
    return Describe(ScanPicture(picture, BarCodeReadType::AllSupportedTypes));
  };
  for (const double module : {4, 6, 8}) {
    EXPECT_EQ(read("7", module, 9), "Pharmacode 7|\n");
    EXPECT_EQ(read("93", module, 9), "Pharmacode 93|\n");
    EXPECT_EQ(read("4096", module, 9), "Pharmacode 4096|\n");
    EXPECT_EQ(read("93", module, 4), "");
  }
}

// Words on a page look like one, too.
TEST(Pharmacode, IsHigherThanWordsWhereOtherTypesAreAskedFor) {
  const auto symbol = peers::DrawZint({.symbology = kZintPharmacode, .height = 9}, "1234", 2);
  for (const auto& [height, isTold] : {std::pair{900, true}, {1400, false}}) {
    peers::GrayPicture page(600, height);
    peers::Paste(page, symbol, 200, 300);
    const auto read = [&](BarCodeReadType types) { return Describe(ScanPicture(page, types)); };
    EXPECT_EQ(read(BarCodeReadType::Pharmacode), "Pharmacode 1234|\n") << height;
    EXPECT_EQ(!read(BarCodeReadType::AllSupportedTypes).empty(), isTold) << height;
  }
}

// The strokes of "ill", "mm" and "mmm".
TEST(Pharmacode, IsNoWord) {
  for (const char* number : {"7", "63", "511"}) {
    peers::GrayPicture page(200, 150);
    peers::Paste(page, peers::DrawZint({.symbology = kZintPharmacode, .height = 13}, number, 2), 40,
                 40);
    EXPECT_EQ(Describe(ScanPicture(page)), "") << number;
  }
}

// Combs, grilles and hatching. Only a symbol's are half as wide as the spaces between, or one and a
// half times, but who asks for nothing else knows better.
TEST(Pharmacode, IsNoneOfLinesThatAreAllAlike) {
  const struct {
    int bar, space, bars;
    const char* number;
    bool isSymbol = false;
  } cases[] = {{3, 6, 3, "7", true},     {4, 6, 3, "7"},      {9, 6, 16, "131070", true},
               {12, 6, 16, "131070"},    {8, 6, 15, "65534"}, {4, 6, 4, "15"},
               {3, 6, 16, "65535", true}};
  for (const auto& c : cases) {
    peers::GrayPicture page(c.bars * (c.bar + c.space) + 200, 160);
    for (int i = 0; i < c.bars; ++i) {
      peers::Paste(page, peers::GrayPicture(c.bar, 100, 0), 100 + i * (c.bar + c.space), 30);
    }
    const std::string told = std::string("Pharmacode ") + c.number + "|\n";
    EXPECT_EQ(Describe(ScanPicture(page)), c.isSymbol ? told : "") << c.number;
    EXPECT_EQ(Describe(ScanPicture(page, BarCodeReadType::Pharmacode)), told);
  }
}

// Two of 5 in the bars alone: the spaces are equal, too, but half as wide.
TEST(Pharmacode, IsNoShortSymbolOfNarrowSpaces) {
  for (const char* text : {"4", "49", "65", "07"}) {
    for (const int module : {3, 4, 6, 7}) {
      const auto symbol = peers::DrawZint({.symbology = 7, .height = 40}, text, module);
      EXPECT_EQ(Describe(ScanPicture(symbol)), std::string("Standard2of5 ") + text + "|\n")
          << module;
    }
  }
}

// In a frame, above others.
TEST(Pharmacode, IsReadWhateverStandsAroundIt) {
  for (const char* number : {"7", "19", "42", "191", "3490", "4711"}) {
    const auto symbol = peers::DrawZint({.symbology = kZintPharmacode, .height = 20}, number, 2);
    const int right = 60 + symbol.width, below = 60 + symbol.height;
    peers::GrayPicture page(400, 300);
    peers::Paste(page, peers::GrayPicture(right - 46, below - 46, 0), 53, 53);
    peers::Paste(page, peers::GrayPicture(right - 50, below - 50), 55, 55);
    peers::Paste(page, symbol, 60, 60);
    peers::Paste(page, peers::DrawZint({.height = 20}, "Korvo", 2), 60, below + 20);
    const std::string texts = Describe(ScanPicture(page, BarCodeReadType::AllSupportedTypes));
    EXPECT_EQ(texts, std::string("Code128 Korvo|6\nPharmacode ") + number + "|\n");
  }
}

// Too near to be a place of its own, and too small for one.
TEST(Pharmacode, IsReadRightBelowALargerSymbol) {
  const auto larger = peers::DrawZint({.height = 20}, "Korvo", 1, 0);
  for (const char* number : {"7", "9", "11", "24"}) {
    const auto symbol = peers::DrawZint({.symbology = kZintPharmacode, .height = 16}, number, 1, 0);
    for (const int x : {15, 40, 60}) {
      peers::GrayPicture page(160, 110);
      peers::Paste(page, larger, 20, 15);
      peers::Paste(page, symbol, x, 15 + larger.height + 6);
      const std::string texts = Describe(ScanPicture(page));
      EXPECT_NE(texts.find(std::string("Pharmacode ") + number + "|\n"), std::string::npos) << x;
    }
  }
}

// Three or four bars a pixel wide, beside another symbol and alone.
TEST(Pharmacode, IsReadHoweverSmallItIsDrawn) {
  for (const char* number : {"7", "8", "9", "19", "30"}) {
    const auto symbol = peers::DrawZint({.symbology = kZintPharmacode, .height = 20}, number, 1, 0);
    for (const int x : {10, 13, 16}) {
      peers::GrayPicture page(60 + x, 90);
      peers::Paste(page, symbol, x, 9);
      const std::string alone = std::string("Pharmacode ") + number + "|\n";
      EXPECT_EQ(Describe(ScanPicture(page)), alone) << x;
      peers::Paste(page,
                   peers::DrawZint({.symbology = kZintPharmacode, .height = 30}, "6182", 1, 0), 12,
                   50);
      EXPECT_EQ(Describe(ScanPicture(page)), "Pharmacode 6182|\n" + alone) << x;
    }
  }
}

// Wide spaces of others look like its quiet zone, and what follows like another one.
TEST(Pharmacode, IsNoPartOfAnotherSymbol) {
  // Interleaved 2 of 5, its edges moved to whole pixels. Of the second one the end looks so.
  const std::vector<int> symbols[] = {
      {3, 2, 3, 2, 3, 2, 3, 8, 7, 3, 3, 2, 8, 8, 2, 3, 7, 8, 3,
       2, 8, 3, 2, 8, 8, 2, 3, 8, 2, 3, 7, 3, 3, 8, 8, 2, 3},
      {4,  3,  11, 3,  11, 3, 4, 10, 4,  3,  11, 11, 3,  11, 3,  11, 3, 4,  3, 4,  10, 4,  10,
       4,  4,  3,  4,  10, 4, 3, 11, 10, 11, 3,  4,  10, 4,  11, 3,  4, 10, 4, 10, 4,  10, 4,
       10, 11, 3,  11, 4,  3, 4, 3,  4,  10, 11, 3,  11, 10, 4,  3,  4, 3,  4, 3,  4}};
  for (const std::vector<int>& widths : symbols) {
    peers::GrayPicture page(520, 90);
    int x = 30;
    for (size_t i = 0; i < widths.size(); x += widths[i++]) {
      if (i % 2 == 0) peers::Paste(page, peers::GrayPicture(widths[i], 44, 0), x, 20);
    }
    EXPECT_EQ(Describe(ScanPicture(page, BarCodeReadType::Pharmacode)), "");
  }
}

// Blur makes bars of a pixel look thicker, and the spaces as narrow as those of a Patch Code.
TEST(Pharmacode, IsNoPatchCodeWhereBarsLieBetweenPixels) {
  const std::vector<uint8_t> row{0, 0, 0, 221, 255, 56, 188, 255, 90, 0, 0, 132, 255, 146, 98};
  peers::GrayPicture page(71, 89);
  peers::Paste(page, peers::GrayPicture(49, 67, 0), 11, 11);
  peers::Paste(page, peers::GrayPicture(41, 59), 15, 15);
  for (int y = 20; y < 69; ++y) std::ranges::copy(row, &page.At(28, y));
  EXPECT_EQ(Describe(ScanPicture(page)), "Pharmacode 25|\n");
}

// A program moved their edges to the next pixel, and turned some of them then.
TEST(Pharmacode, IsReadWhereBarsWereRounded) {
  const struct {
    const char* text;
    double degrees;
    std::vector<int> bars;  // and the spaces between, in pixels
  } cases[] = {{"11", 0, {6, 4, 1, 4, 2}},
               {"15", 59, {3, 5, 3, 5, 2, 6, 2}},
               {"3446", 45, {7, 4, 3, 4, 7, 5, 2, 4, 7, 5, 7, 4, 7, 5, 2, 4, 7, 5, 7, 4, 7}},
               {"36345", 198, {2, 4, 7, 4, 2, 4, 7, 4, 6, 4, 7, 4, 6, 5, 6,
                               4, 7, 4, 2, 4, 6, 5, 6, 4, 2, 5, 2, 4, 2}}};
  for (const auto& c : cases) {
    peers::GrayPicture page(160, 80);
    int x = 20;
    for (size_t i = 0; i < c.bars.size(); x += c.bars[i++]) {
      if (i % 2 == 0) peers::Paste(page, peers::GrayPicture(c.bars[i], 40, 0), x, 20);
    }
    EXPECT_EQ(Describe(ScanPicture(peers::Turn(page, c.degrees))),
              std::string("Pharmacode ") + c.text + "|\n");
  }
}

// Whose spaces are equal, too, while its bars have one to four modules.
TEST(Pharmacode, IsNoAddOnOfAnotherSymbol) {
  for (int number = 0; number < 100; ++number) {
    for (const double module : {1.0, 1.66, 2.0, 2.5}) {
      const std::string text{static_cast<char>('0' + number / 10),
                             static_cast<char>('0' + number % 10)};
      const auto addOn = peers::DrawZint({.symbology = 13, .height = 25}, text, module);
      EXPECT_EQ(ReadMiddle(addOn), "") << text;
      EXPECT_EQ(ReadMiddle(peers::Turn(addOn, 180)), "") << text;
    }
  }
}

// An error of a pixel in its corners grows along lines that reach beyond its quiet zones.
TEST(Pharmacode, IsReadHoweverLongBarsBetweenPixelsAre) {
  const std::vector<uint8_t> row{52, 174, 255, 139, 87, 255, 226, 0};
  for (int height = 20; height <= 40; ++height) {
    peers::GrayPicture page(48, 40 + height);
    for (int y = 20; y < 20 + height; ++y) std::ranges::copy(row, &page.At(20, y));
    EXPECT_EQ(Describe(ScanPicture(page)), "Pharmacode 7|\n") << height;
  }
}

// Lines across it then show greys of several pixels at the edges of bars.
TEST(Pharmacode, IsReadWhereItLeansALittle) {
  for (const char* number : {"191", "3490", "4139"}) {
    for (const double module : {2.0, 2.3}) {
      const auto symbol =
          peers::DrawZint({.symbology = kZintPharmacode, .height = 20}, number, module);
      for (const double degrees : {0.9, 1.6, 2.2}) {
        EXPECT_EQ(Describe(ScanPicture(peers::Turn(symbol, degrees))),
                  std::string("Pharmacode ") + number + "|\n")
            << module << " " << degrees;
      }
    }
  }
}

// Cut out of a picture whose paper was grey.
TEST(Pharmacode, IsNoPieceOfAnotherPicture) {
  const auto symbol = peers::DrawZint({.symbology = kZintPharmacode, .height = 20}, "23", 3, 0);
  const auto read = [&](int paper) {
    peers::GrayPicture page(symbol.width + 80, symbol.height + 60);
    peers::Paste(page, peers::Recolor(symbol, 40, paper), 40, 30);
    return Describe(ScanPicture(page));
  };
  EXPECT_EQ(read(250), "Pharmacode 23|\n");
  EXPECT_EQ(read(180), "");
}

// Beside a stroke and white paper the rest of another symbol looks like one.
TEST(Pharmacode, IsNoPartOfACoveredSymbol) {
  const auto symbol = peers::DrawZint({.symbology = 8, .height = 40}, "QENBVXV1", 3);
  for (int x = 60; x < symbol.width - 140; x += 9) {
    peers::GrayPicture covered = symbol;
    peers::Paste(covered, peers::GrayPicture(80, symbol.height), x, 0);
    EXPECT_EQ(Describe(ScanPicture(covered)), "") << x;
  }
}

// A label cut out at its quiet zones.
TEST(Pharmacode, IsReadInWholeScansThatAskForNothingElse) {
  const auto picture = peers::DrawZint({.symbology = kZintPharmacode, .height = 20}, "1234", 2.5);
  ScanContext context(GrayImage(picture.pixels, picture.width), BarCodeReadType::Pharmacode);
  ScanPipeline(context.ReadTypeMask()).Process(context);
  EXPECT_EQ(Describe(context.Results()), "Pharmacode 1234|\n");
}

}  // namespace
}  // namespace korvo::scanner
