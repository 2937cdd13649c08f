/*
 * Draws Data Matrix symbols with zint, turns, scales, dots or pastes the pictures, and compares
 * what comes back with what was drawn. The pictures go through ScanPicture, so the whole scan
 * takes part and not the recognizer alone. Tell joins the results into one string, in which a
 * missing, doubled or wrongly typed symbol shows as a difference; tests with several symbols on a
 * page gather the texts so that their order does not matter.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <set>

#include "tests/support/pages.h"
#include "tests/support/read_picture.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

using peers::GrayPicture;
using enum BarCodeReadType;

constexpr int kDataMatrix = 71;

// Types and texts, one a line.
std::string Tell(const GrayPicture& picture,
                 BarCodeReadType types = BarCodeReadType::AllSupportedTypes) {
  std::string lines;
  for (const DecodeResult& result : ScanPicture(picture, types)) {
    lines += std::string(NameOf(result.readType)) + " " + ToUtf8(result.Text()) + "\n";
  }
  return lines;
}

TEST(DataMatrixRecognizer, TellsGs1DataAsItWasAskedFor) {
  constexpr const char* kText = "[01]04012345123456[10]ABC[21]7";
  constexpr const char* kElements = "GS1DataMatrix (01)04012345123456(10)ABC(21)7\n";
  const GrayPicture gs1 = peers::DrawZint({.symbology = kDataMatrix, .inputMode = 2}, kText, 3);
  // With all types asked for, the symbol counts as DataMatrix and shows its raw elements: the
  // prefix ]d2, and U+001D after ABC, whose length is not fixed, but none after the 14 digits of
  // element 01. The literal is split because \x1D217 would be taken as one hex escape.
  EXPECT_EQ(Tell(gs1),
            "DataMatrix ]d2010401234512345610ABC\x1D"
            "217\n");
  EXPECT_EQ(Tell(gs1, GS1DataMatrix), kElements);
  constexpr int kSeparator = 0x200;  // U+001D between the elements, not FNC1
  const GrayPicture separated =
      peers::DrawZint({.symbology = kDataMatrix, .option3 = kSeparator, .inputMode = 2}, kText, 3);
  EXPECT_EQ(Tell(separated, GS1DataMatrix), kElements);
  // Without FNC1 the digits are no GS1 data, though they look like element 01. Asking for
  // GS1DataMatrix still finds the symbol, under its plain type and without brackets.
  const GrayPicture plain = peers::DrawZint({.symbology = kDataMatrix}, "0104012345123456", 3);
  EXPECT_EQ(Tell(plain, GS1DataMatrix), "DataMatrix 0104012345123456\n");
}

TEST(DataMatrixRecognizer, TellsWhereTheSymbolIs) {
  const GrayPicture upright = peers::DrawZint({.symbology = kDataMatrix}, "Korvo", 5);
  for (int degrees = 0; degrees < 360; degrees += 15) {
    const GrayPicture turned = peers::Turn(upright, degrees);
    const DecodeResultList results = ScanPicture(turned);
    ASSERT_EQ(results.size(), 1u) << degrees;
    const DecodeResult& result = results[0];
    EXPECT_EQ(result.confidence, 50);
    EXPECT_EQ(result.rawData, std::vector<int32_t>({'K', 'o', 'r', 'v', 'o'}));
    // The remainder brings the difference into -180 to 180, so that 359.5 is half a degree away
    // from 0.
    EXPECT_NEAR(std::remainder(result.angle - degrees, 360), 0, 1.5);
    // Top right, top left, bottom left, bottom right of a square with 12 modules a side.
    constexpr int kCorners[][2] = {{1, -1}, {-1, -1}, {-1, 1}, {1, 1}};
    const double angle = degrees * 3.14159265 / 180;
    for (int i = 0; i < 4; ++i) {
      // Half of 12 modules at 5 pixels is 30. With y growing downwards the turn is clockwise: at
      // 90 degrees the first corner, (30, -30), goes to (30, 30), so points[0] follows the
      // symbol's own top right and not the picture's.
      const double x = 30 * kCorners[i][0], y = 30 * kCorners[i][1];
      EXPECT_NEAR(result.points[i].x,
                  turned.width / 2.0 + x * std::cos(angle) - y * std::sin(angle), 2);
      EXPECT_NEAR(result.points[i].y,
                  turned.height / 2.0 + x * std::sin(angle) + y * std::cos(angle), 2);
    }
  }
}

// As engravers make them, turned with the part they stand on, and with a label beside them.
TEST(DataMatrixRecognizer, ReadsSymbolsOfTouchingDots) {
  const GrayPicture modules = peers::DrawZint({.symbology = kDataMatrix}, "DOTS 12", 1, 4);
  const GrayPicture label = peers::DrawZint({.symbology = kDataMatrix}, "LABEL", 3, 2);
  for (const int pitch : {6, 7, 8, 11}) {
    const GrayPicture picture = peers::DrawDots(modules, pitch, pitch);
    for (const int degrees : {0, 17, 45, 90}) {
      const GrayPicture turned = peers::Turn(picture, degrees);
      GrayPicture page(turned.width + label.width, turned.height + label.height);
      // The label keeps to the columns left of the dots and the rows below them, so neither covers
      // the other. The row where the dots start varies with the pitch: 2 for a pitch of 6, 0 for
      // 8.
      peers::Paste(page, turned, label.width, pitch % 4);
      peers::Paste(page, label, 0, turned.height);
      std::multiset<std::string> texts;
      for (const DecodeResult& result : ScanPicture(page)) texts.insert(ToUtf8(result.Text()));
      EXPECT_EQ(texts, (std::multiset<std::string>{"DOTS 12", "LABEL"}))
          << pitch << " at " << degrees;
    }
  }
}

// Small dots leave straight edges in one of the smaller pictures only.
TEST(DataMatrixRecognizer, ReadsSymbolsOfSmallDots) {
  for (const char* text : {"PXD2RNRL4GR", "9782S9TRWGP28", "CS2A97MNJD0X5SMAX7HP2H"}) {
    const GrayPicture modules = peers::DrawZint({.symbology = kDataMatrix}, text, 1, 5);
    // Dots of 5.7 pixels at a pitch of 6 leave gaps of 0.3 pixel.
    const DecodeResultList results = ScanPicture(peers::DrawDots(modules, 6, 5.7));
    ASSERT_EQ(results.size(), 1) << text;
    EXPECT_EQ(ToUtf8(results[0].Text()), text);
  }
}

// As software scales them: wherever modules begin, most pixels show several of them.
TEST(DataMatrixRecognizer, ReadsModulesOfHardlyMoreThanAPixel) {
  constexpr int k8x32 = 26, k12x26 = 27;
  const std::pair<std::string, int> kSymbols[] = {{"12", 0},
                                                  {"A little more than that", 0},
                                                  {"8 by 32", k8x32},
                                                  {"oblong", k12x26},
                                                  {std::string(60, 'x'), 0}};
  for (const auto& [text, size] : kSymbols) {
    for (const int quietZone : {1, 3, 8}) {
      // One pixel a module here, so that Resize alone sets the final size. At 1.04 pixels the
      // edges drift by a whole pixel in 25 modules, and quiet zones of 1, 3 and 8 let the symbol
      // begin at 1.04, 3.12 and 8.32.
      const GrayPicture modules =
          peers::DrawZint({.symbology = kDataMatrix, .option2 = size}, text, 1, quietZone);
      for (const double module : {1.0, 1.01, 1.04, 1.09, 1.2, 1.3, 1.5, 1.8}) {
        for (const int degrees : {0, 90, 180, 270}) {
          const GrayPicture picture = peers::Turn(peers::Resize(modules, module), degrees);
          EXPECT_EQ(Tell(picture), "DataMatrix " + text + "\n")
              << module << " pixels, turned by " << degrees << " from " << quietZone;
        }
      }
    }
  }
}

TEST(DataMatrixRecognizer, ReadsEachSymbolOfAPageOnce) {
  GrayPicture page = peers::TextPage(900, 700);
  const auto put = [&](int x, int y, const GrayPicture& picture) {
    peers::Paste(page, picture, x, y);
  };
  put(20, 30, peers::DrawZint({.symbology = kDataMatrix}, "first", 4, 2));
  put(300, 40, peers::Turn(peers::DrawZint({.symbology = kDataMatrix}, "second", 3, 3), 30));
  put(600, 60, peers::DrawZint({.symbology = kDataMatrix, .option2 = 28}, "third", 3, 2));
  put(40, 300, peers::DrawZint({.symbology = kDataMatrix}, std::string(200, 'x'), 3, 2));
  put(400, 330, peers::DrawZint({.symbology = 58}, "QR", 4, 4));
  put(400, 550, peers::DrawZint({.height = 40}, "Bars", 2));
  std::vector<std::string> texts;
  for (const DecodeResult& result : ScanPicture(page)) texts.push_back(ToUtf8(result.Text()));
  // Sorting makes the order of results irrelevant and puts capitals first. Comparing whole lists
  // makes a symbol read twice fail as surely as one missed.
  std::ranges::sort(texts);
  EXPECT_EQ(texts, (std::vector<std::string>{"Bars", "QR", "first", "second", "third",
                                             std::string(200, 'x')}));
}

}  // namespace
}  // namespace korvo::scanner
