#include "scanner/stacked/code16k_stacks.h"

#include <gtest/gtest.h>

#include <random>
#include <set>
#include <utility>

#include "scanner/imaging/vectors.h"
#include "tests/support/random_texts.h"
#include "tests/support/read_picture.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

// Three symbols in a ruled table, hardly apart: at one pixel a module many of their rows cannot be
// told on a line of their own, and nothing but their numbers parts one symbol from the next.
TEST(Code16KStacks, ReadsFineSymbolsInATable) {
  std::mt19937 random(16);
  for (int i = 0; i < 40; ++i) {
    std::multiset<std::string> texts;
    peers::GrayPicture page(140, 420);
    int y = 10;
    for (int cell = 0; cell < 3; ++cell) {
      const std::string text = RandomText(random, 4 + 5 * (random() % 6), 'A', 'y');
      texts.insert(text);
      const auto symbol = peers::DrawZint({.symbology = 23}, text, 1 + random() % 20 / 100.0);
      peers::Paste(page, symbol, 10, y + 4);
      peers::Paste(page, peers::GrayPicture(120, 2, 0), 8, y);
      y += symbol.height + 8;
    }
    const auto turned = peers::Turn(page, 90 * (i % 4));
    std::multiset<std::string> found;
    for (const DecodeResult& result : ScanPicture(turned)) {
      found.insert(ToUtf8(result.Text()));
    }
    EXPECT_EQ(found, texts) << 90 * (i % 4) << " degrees";
  }
}

// Low rows, which linear readers cannot tell on lines of their own where their edges lie so.
TEST(Code16KStacks, ReadsLowRowsAtAnyTurn) {
  constexpr struct {
    const char* text;
    double degrees;
  } kCases[] = {{"ewDO]nVuKNCdY`Z[WWyAUYkbFikXEdWBVn", 45},
                {"kJEniqlryAagFBdXHyDUSEhdYZNHq`qaFr", 349},
                {"bDURdEPZbX]_E[MWpeTAbZyQJRoLX`pMMx", 74},
                {"xtQ[DvDQLwQsqjkkDLKBZPjy_UmJQGVWth", 159}};
  for (const auto& [text, degrees] : kCases) {
    const auto symbol = peers::DrawZint({.symbology = 23, .height = 64}, text, 2, 2);
    EXPECT_EQ(Describe(ScanPicture(peers::Turn(symbol, degrees))).find(text), 8) << degrees;
  }
}

// The rule passes for the first bar of some rows.
TEST(Code16KStacks, ReadsFineSymbolsBesideARule) {
  for (const char* text :
       {"BoBRpFUvIJRI_pybaIswAQUxCxgoAVgYst", "lnXInNjC`BlaiDoxcFkxJGrh`q_H^DLahd",
        "RhHHFt`r[OTqiQYvXeVDwXLKkyNZHXfAnn"}) {
    for (const int width : {1, 2}) {
      const auto symbol = peers::DrawZint({.symbology = 23, .height = 64}, text, 1, 1);
      peers::GrayPicture page(symbol.width + 40, symbol.height + 40);
      peers::Paste(page, symbol, 20, 20);
      peers::Paste(page, peers::GrayPicture(width, page.height, 0), 27, 0);
      EXPECT_EQ(Describe(ScanPicture(page)).find(text), 8) << text;
    }
  }
}

// Round the rows, without the lines above and below.
TEST(Code16KStacks, TellsItsCorners) {
  constexpr int kModule = 3, kLeft = 14, kRight = 5, kAbove = 5;
  const auto symbol = peers::DrawZint({.symbology = 23}, "Where are the corners?", kModule, 4);
  const double left = kLeft * kModule, right = symbol.width - kRight * kModule;
  const double top = kAbove * kModule, bottom = symbol.height - top;
  PointD corners[] = {{left, top}, {right, top}, {right, bottom}, {left, bottom}};
  int height = symbol.height, width = symbol.width;
  for (int quarter = 0; quarter < 4; ++quarter, std::swap(width, height)) {
    const auto results = ScanPicture(peers::Turn(symbol, 90 * quarter));
    ASSERT_EQ(results.size(), 1) << quarter;
    for (int corner = 0; corner < 4; ++corner) {
      EXPECT_LT(Length(ToDouble(results[0].points[corner]) - corners[corner]), kModule)
          << "corner " << corner << " at " << 90 * quarter << " degrees";
    }
    for (PointD& corner : corners) corner = {height - corner.y, corner.x};
  }
}

}  // namespace
}  // namespace korvo::scanner
