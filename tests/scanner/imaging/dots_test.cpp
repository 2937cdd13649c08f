/*
 * Checks that symbols can be read when their greys are printed as scattered dots, and that
 * ordinary pages are not taken for dotted ones. The reading tests draw symbols, wear them, scatter
 * them into dots as the last step and run the whole scan, then compare the texts. The last test
 * asks HasDots directly.
 */
#include "scanner/imaging/dots.h"

#include <gtest/gtest.h>

#include <set>
#include <string>

#include "common/text.h"
#include "tests/support/gray_image.h"
#include "tests/support/pages.h"
#include "tests/support/read_picture.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

using peers::GrayPicture;

TEST(Dots, HideNoSymbols) {
  constexpr int kWhite = 255, kColoured = 215;
  for (const int paper : {kWhite, kColoured}) {
    std::set<std::string> texts, read;
    GrayPicture page(1700, 1200);
    int y = 41;  // between two pixels of the smaller picture
    for (const int symbology : {20, 8, 13, 71, 58}) {
      // Adding the symbology gives each symbol its own text, so the set shows which one is
      // missing.
      const std::string text = std::to_string(400638133393 + symbology);
      texts.insert(text);
      const GrayPicture symbol =
          peers::DrawZint({.symbology = symbology, .height = 12}, text, 6, 10);
      peers::Paste(page, symbol, 41, y);
      y += symbol.height + 6;
    }
    // The symbols are drawn twice as large and then halved, so that their edges at odd places turn
    // grey before they become dots.
    const GrayPicture greys = peers::Resize(peers::Recolor(page, 0, paper), 0.5);
    for (const DecodeResult& result : ScanPicture(peers::Scatter(greys))) {
      read.insert(ToUtf8(result.Text()));
    }
    EXPECT_EQ(read, texts) << "on paper of " << paper;
  }
}

// Ink and paper are both grey, and edges are soft: dots are all that there is of each module.
TEST(Dots, HideNoSmallModules) {
  int read = 0, all = 0;
  for (const int symbology : {20, 55, 58, 71, 92}) {
    for (const double module : {1.6, 1.8, 2.0, 2.3}) {
      for (const char* text : {"4711", "Lot 08/15", "A little more"}) {
        const GrayPicture symbol = peers::DrawZint({.symbology = symbology}, text, module, 8);
        const auto results =
            ScanPicture(peers::Scatter(peers::Recolor(peers::Blur(symbol, 0.5), 50, 230)));
        // A second result beside the right one counts as a failure too.
        read += results.size() == 1 && ToUtf8(results[0].Text()) == text;
        ++all;
      }
    }
  }
  // There are 60 pictures, from 5 symbologies, 4 sizes and 3 texts, and 58 have to be read.
  EXPECT_GE(read, all - 2);
}

// Looking for symbols among dots takes long where a page is full of them.
TEST(Dots, HideNoPageOfSymbols) {
  GrayPicture page(1100, 1300, 210);
  std::set<std::string> texts, read;
  for (int i = 0; i < 12; ++i) {
    const std::string text = "No. " + std::to_string(4711 * (i + 1));
    texts.insert(text);
    const GrayPicture symbol = peers::DrawZint({.symbology = 58}, text, 7, 0);
    // Symbols are drawn on white, so their paper is recoloured to the page's 210; otherwise each
    // would stand in a bright box. Three go in a row: the fifth, i = 4, lands at (400, 360).
    peers::Paste(page, peers::Recolor(symbol, 0, 210), 50 + i % 3 * 350, 50 + i / 3 * 310);
  }
  for (const DecodeResult& result : ScanPicture(peers::Scatter(std::move(page)))) {
    read.insert(ToUtf8(result.Text()));
  }
  EXPECT_EQ(read, texts);
}

TEST(Dots, AreNotSeenInLettersAndBars) {
  GrayPicture page = peers::TextPage(500, 400);
  peers::Paste(page, peers::DrawZint({.height = 40}, "beside", 1, 10), 100, 100);
  EXPECT_FALSE(HasDots(ToImage(page)));
  // The same page once more in pure black and white, as the soft greys of letters might have given
  // the answer away.
  for (uint8_t& pixel : page.pixels) pixel = pixel < 128 ? 0 : 255;
  EXPECT_FALSE(HasDots(ToImage(page)));
}

}  // namespace
}  // namespace korvo::scanner
