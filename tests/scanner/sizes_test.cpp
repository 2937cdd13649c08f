#include <gtest/gtest.h>

#include <array>
#include <set>
#include <string>
#include <utility>

#include "common/text.h"
#include "scanner/shapes/fine_areas.h"
#include "tests/support/gray_image.h"
#include "tests/support/read_picture.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

using peers::GrayPicture;

// However large modules are, each symbol is told once, and where it stands.
TEST(Sizes, AreAllRead) {
  const struct {
    const char* name;
    int zint;
    const char *text, *read;
  } kCases[] = {{"Code 128", 20, "Korvo 2027", "Korvo 2027"},
                {"Code 39", 8, "KORVO", "KORVO"},
                {"PDF417", 55, "Korvo", "Korvo"},
                {"Compact PDF417", 56, "Korvo", "Korvo"},
                {"MicroPDF417", 84, "Korvo", "Korvo"},
                {"QR Code", 58, "Korvo", "Korvo"},
                {"Data Matrix", 71, "Korvo", "Korvo"},
                {"Aztec", 92, "Korvo", "Korvo"}};
  for (const auto& c : kCases) {
    for (const int module : {1, 2, 5, 11, 24, 37, 60}) {
      SCOPED_TRACE(c.name + (" with modules of " + std::to_string(module)) + " pixels");
      const int around = 10 * module;
      const GrayPicture symbol =
          peers::DrawZint({.symbology = c.zint, .height = 40}, c.text, module, 0);
      GrayPicture page(symbol.width + 2 * around, symbol.height + 2 * around);
      peers::Paste(page, symbol, around, around);
      const DecodeResultList results = ScanPicture(page);
      ASSERT_EQ(results.size(), 1);
      EXPECT_EQ(ToUtf8(results[0].Text()), c.read);
      const Rectangle box = results[0].BoundingBox();
      const double most = 2 + 0.1 * module;
      EXPECT_NEAR(box.x, around, most);
      EXPECT_NEAR(box.y, around, most);
      EXPECT_NEAR(box.Right() - 1, around + symbol.width, most);
      EXPECT_NEAR(box.Bottom() - 1, around + symbol.height, most);
    }
  }
}

// Needles leave a white line below each row of dots, which are one symbol and no stripes.
TEST(Sizes, AreAllReadWhereLinesCrossTheBars) {
  const struct {
    int zint;
    const char* text;
  } kSymbols[] = {{20, "Korvo"},   {8, "4711200"}, {37, "0123456"},
                  {25, "4711200"}, {58, "Korvo"},  {71, "Korvo"}};
  for (const auto& [zint, text] : kSymbols) {
    for (const int module : {8, 12, 18, 24}) {
      SCOPED_TRACE(text + (" with modules of " + std::to_string(module)) + " pixels");
      GrayPicture symbol = peers::DrawZint({.symbology = zint, .height = 30}, text, module, 10);
      for (int y = 0; y < symbol.height; ++y) {
        for (int x = 0; y % module < module / 4 && x < symbol.width; ++x) symbol.At(x, y) = 255;
      }
      const DecodeResultList results = ScanPicture(symbol);
      ASSERT_EQ(results.size(), 1);
      EXPECT_EQ(ToUtf8(results[0].Text()), text);
    }
  }
}

// The lines of a table are finer than anything else on this page.
TEST(Sizes, AreReadInsideAFineFrame) {
  const GrayPicture symbol = peers::DrawZint({.symbology = 55}, "Korvo", 36, 2);
  GrayPicture page(symbol.width + 2000, symbol.height + 200, 0);
  peers::Paste(page, GrayPicture(page.width - 4, page.height - 4), 2, 2);
  peers::Paste(page, symbol, 100, 100);
  const DecodeResultList results = ScanPicture(page);
  ASSERT_EQ(results.size(), 1);
  EXPECT_EQ(ToUtf8(results[0].Text()), "Korvo");
}

// The lines of a table are fine, and with them both ends of the bars, each of which reads alone.
TEST(Sizes, AreToldOnceWhereBothEndsOfTheBarsLieBesideFineLines) {
  const GrayPicture symbol = peers::DrawZint({.symbology = 8, .height = 160}, "KORVO", 4, 0);
  GrayPicture page(2600, 4100);
  const int x = 300, y = 1000;
  peers::Paste(page, symbol, x, y);
  for (const int line : {y - 12, y + symbol.height + 10}) {
    peers::Paste(page, GrayPicture(page.width, 2, 0), 0, line);
  }
  const DecodeResultList results = ScanPicture(page);
  ASSERT_EQ(results.size(), 1);
  EXPECT_NEAR(results[0].BoundingBox().height, symbol.height, 5);
}

// Such a page is read in a smaller copy alone, which may therefore cost as much as any picture.
TEST(Sizes, AreReadOnPagesFullOfSymbols) {
  constexpr int kSide = 14, kApart = 95;
  GrayPicture page(kSide * kApart + 20, kSide * kApart + 20);
  for (int i = 0; i < kSide * kSide; ++i) {
    const GrayPicture symbol =
        peers::DrawZint({.symbology = 97}, std::to_string(100000000000 + i), 5, 0);
    peers::Paste(page, symbol, 20 + i % kSide * kApart, 20 + i / kSide * kApart);
  }
  const auto types = BarCodeReadType::AllSupportedTypes | BarCodeReadType::MicroQR;
  EXPECT_EQ(ScanPicture(page, types).size(), kSide * kSide);
}

// What is read in a copy hides nothing small that stands beside it.
TEST(Sizes, AreReadBesideEachOther) {
  GrayPicture page(4000, 3000);
  const std::array<std::pair<int, const char*>, 5> symbols{
      {{40, "forty"}, {13, "thirteen"}, {6, "six"}, {3, "three"}, {2, "two"}}};
  int y = 60;
  for (const auto& [module, text] : symbols) {
    const GrayPicture symbol = peers::DrawZint({.height = 20}, text, module, 0);
    peers::Paste(page, symbol, 400, y);
    y += symbol.height + 100;
  }
  std::multiset<std::string> read, written;
  for (const DecodeResult& result : ScanPicture(page)) read.insert(ToUtf8(result.Text()));
  for (const auto& [module, text] : symbols) written.insert(text);
  EXPECT_EQ(read, written);
}

// A camera's noise is no pattern, wherever it is strong.
TEST(FineAreas, AreWhereAHalfAsLargePictureLosesBars) {
  const auto shareOf = [](double module, double noise) {
    GrayPicture page(1600, 1200, 200);
    const GrayPicture bars = peers::DrawZint({.height = 60}, "0123456789", module, 0);
    peers::Paste(page, peers::Recolor(bars, 60, 200), 600, 400);
    return FindFineAreas(ToImage(peers::AddNoise(peers::Blur(page, 0.7), noise, 1))).share;
  };
  for (const double noise : {0, 3, 7}) {
    EXPECT_GT(shareOf(1.7, noise), 0) << noise;
    EXPECT_LT(shareOf(1.7, noise), 0.1) << noise;
    EXPECT_EQ(shareOf(6, noise), 0) << noise;
  }
}

}  // namespace
}  // namespace korvo::scanner
