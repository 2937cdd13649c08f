/*
 * Draws barcodes, turns, pastes or blurs the pictures and checks what a scan reports of them. The
 * first test scans for Aztec alone and compares the order of the corners with the turn; the other
 * two scan pages with other kinds of symbols beside it, where none may be missed. HasCorners works
 * out where a turned symbol must lie from its middle, size and angle, so that the page test needs
 * no table of expected points.
 */
#include "scanner/matrix/aztec/aztec_recognizer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <map>

#include "tests/support/pages.h"
#include "tests/support/read_picture.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

using peers::GrayPicture;
using enum BarCodeReadType;

double Distance(Point a, double x, double y) { return std::hypot(a.x - x, a.y - y); }

TEST(AztecRecognizer, TellsWhereTheSymbolIsAndHowItIsTurned) {
  const GrayPicture picture =
      peers::DrawZint({.symbology = 92, .inputMode = 0}, "caf\xE9 12", 4, 10);
  // The quiet zone is 10 modules of 4 pixels, so the symbol begins 40 pixels from each edge. The
  // picture is square, and the same four corners serve for all quarter turns.
  const double far = picture.width - 40;
  const std::pair<double, double> corners[] = {{40, 40}, {far, 40}, {far, far}, {40, far}};
  for (int turns = 0; turns < 4; ++turns) {
    const auto results = ScanPicture(peers::Turn(picture, 90 * turns), Aztec);
    ASSERT_EQ(results.size(), 1u);
    const DecodeResult& result = results[0];
    EXPECT_EQ(result.Text(), u"caf\u00e9 12");
    EXPECT_EQ(result.readType, Aztec);
    EXPECT_THAT(result.rawData, testing::ElementsAre('c', 'a', 'f', 0xE9, ' ', '1', '2'));
    // The remainder lies between -180 and 180, so that an angle of 359.5 for no turn differs by
    // 0.5 and not by 359.5.
    EXPECT_LT(std::abs(std::remainder(result.angle - 90 * turns, 360)), 1);
    ASSERT_EQ(result.points.size(), 4u);
    for (int i = 0; i < 4; ++i) {
      // Points follow the symbol and not the picture: after one quarter turn its first corner is
      // corners[1], at the top right.
      const auto [x, y] = corners[(i + turns) % 4];
      EXPECT_LT(Distance(result.points[i], x, y), 2) << i << " after " << turns;
    }
  }
}

// Whether a result has a corner near each of the symbol's, in any order.
bool HasCorners(const DecodeResult& result, double x, double y, double width, double height,
                double degrees) {
  const double c = std::cos(degrees * 3.14159265 / 180), s = std::sin(degrees * 3.14159265 / 180);
  for (const auto& [right, down] : {std::pair{-1, -1}, {1, -1}, {1, 1}, {-1, 1}}) {
    // Half the width and height, turned clockwise because y grows downwards. At 90 degrees the
    // upper left corner goes to x + height / 2, y - width / 2.
    const double cornerX = x + (right * width * c - down * height * s) / 2;
    const double cornerY = y + (right * width * s + down * height * c) / 2;
    if (std::ranges::none_of(result.points,
                             [&](Point p) { return Distance(p, cornerX, cornerY) < 5; })) {
      return false;
    }
  }
  return true;
}

TEST(AztecRecognizer, FindsEachSymbolOnAPageOnce) {
  GrayPicture page = peers::TextPage(1000, 800);
  const struct {
    int symbology, x, y;
    const char* text;
    double degrees = 0;
  } symbols[] = {{92, 40, 30, "first"},
                 {92, 700, 40, "second", 30},
                 {92, 60, 500, "a third one, which is longer than the others and thus larger"},
                 {58, 400, 60, "QR Code"},
                 {71, 700, 500, "Data Matrix"},
                 {20, 330, 600, "Code 128"}};
  constexpr int kModule = 3, kQuietZone = 8;
  std::map<std::string, std::function<bool(const DecodeResult&)>> places;
  for (const auto& [symbology, x, y, text, degrees] : symbols) {
    const GrayPicture symbol = peers::DrawZint(
        {.symbology = symbology, .height = symbology == 20 ? 30.0f : 0}, text, kModule, kQuietZone);
    const GrayPicture turned = peers::Turn(symbol, degrees);
    peers::Paste(page, turned, x, y);
    // The bar code is only read beside the others; without a place, its corners go unchecked
    // below.
    if (symbology == 20) continue;
    // Turning can make the picture larger, so the middle comes from the turned one, but width and
    // height from the upright one, less 2 * 3 * 8 = 48 pixels of quiet zone.
    places[text] = [=, middleX = x + turned.width / 2.0, middleY = y + turned.height / 2.0,
                    width = symbol.width - 2 * kModule * kQuietZone,
                    height = symbol.height - 2 * kModule * kQuietZone,
                    angle = degrees](const DecodeResult& result) {
      return HasCorners(result, middleX, middleY, width, height, angle);
    };
  }
  const auto results = ScanPicture(page);
  std::vector<std::string> texts;
  for (const DecodeResult& result : results) {
    texts.push_back(ToUtf8(result.Text()));
    const auto place = places.find(texts.back());
    EXPECT_TRUE(place == places.end() || place->second(result)) << texts.back();
  }
  // Also catches a symbol found twice and a text that has no place, which passes the check above.
  EXPECT_THAT(texts,
              testing::UnorderedElementsAre(symbols[0].text, symbols[1].text, symbols[2].text,
                                            symbols[3].text, symbols[4].text, symbols[5].text));
}

// Hardly a pixel for each module of one, and the other is read before it or after it.
TEST(AztecRecognizer, ReadsATinyBlurredSymbolBesideASharpOne) {
  const GrayPicture large = peers::DrawZint({.symbology = 92, .option2 = 10}, "dim", 3, 4);
  for (const auto& [symbology, name] : {std::pair{58, "QR"}, {20, "Code128"}}) {
    for (const double blur : {0.6, 0.75, 0.9}) {
      GrayPicture page(600, 300);
      peers::Paste(page, peers::DrawZint({.symbology = symbology}, "sharp", 3, 4), 20, 100);
      // Modules of 3 pixels shrink to 3 * 0.36 = 1.08 before they are blurred.
      peers::Paste(page, peers::Defocus(peers::Resize(large, 0.36), blur), 450, 100);
      const std::string texts = Describe(ScanPicture(page));
      EXPECT_THAT(texts, testing::HasSubstr(name + std::string(" sharp"))) << blur;
      EXPECT_THAT(texts, testing::HasSubstr("Aztec dim")) << blur;
    }
  }
}

}  // namespace
}  // namespace korvo::scanner
