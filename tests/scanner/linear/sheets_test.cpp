/*
 * Draws pages of symbols in memory, scans them and compares the set of texts found with the set
 * put there. DrawZint makes the symbols, the wear helpers blur, recolour or add noise, and Paste
 * lays them on a white page that TextsOn scans. Comparing whole sets fails on an invented text as
 * well as on a missing one. Where neighbours might hide a symbol, two tests also scan it alone, so
 * that a failure on the page can be laid to what surrounds it.
 */
#include <gtest/gtest.h>

#include <set>

#include "tests/support/read_picture.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

// Pages full of labels: each is read as if it were alone.
namespace korvo::scanner {
namespace {

using enum BarCodeReadType;
using peers::GrayPicture;

// The page is split evenly into columns times rows cells with one label in each. The module is a
// width in pixels and may be a fraction.
struct Sheet {
  const char* what;
  int zint, columns, rows;
  Size page;
  double module;
  int firstText;
};

// The cells get tight: 900 rows of pixels for 30 labels leave 30 for each, of which Draw fills 22.
constexpr Sheet kSheets[] = {
    {"a pick list", 8, 1, 24, {2480, 3508}, 3, 100000},
    {"a small scan", 3, 1, 32, {600, 849}, 1.7, 20260101},
    {"small labels", 20, 4, 28, {2480, 3508}, 2.6, 100000},
    {"labels that touch", 20, 3, 30, {900, 900}, 2, 1000},
    {"columns whose middle and quarters are gaps", 3, 2, 16, {500, 1000}, 1.5, 10},
};

// Consecutive numbers give each label of a sheet a text of its own, so a missing one is named by
// the failed comparison. The last sheet runs from "10" to "41".
std::string TextOf(const Sheet& sheet, int label) {
  return std::to_string(sheet.firstText + label);
}

// Labels are counted row by row from 0. The default of -1 matches no label, so nothing is crossed
// out.
GrayPicture Draw(const Sheet& sheet, int damaged = -1) {
  GrayPicture page(sheet.page.width, sheet.page.height);
  const int width = page.width / sheet.columns, height = page.height / sheet.rows;
  for (int i = 0; i < sheet.columns * sheet.rows; ++i) {
    const auto symbol =
        peers::DrawZint({.symbology = sheet.zint, .height = 60}, TextOf(sheet, i), sheet.module);
    // Ten modules and a pixel are cut off the top of the symbol by pasting it that much higher. At
    // 2 pixels a module this is 21, and the same distance from the left is where the pen stroke
    // starts.
    const int margin = static_cast<int>(10 * sheet.module) + 1;
    // The label is 8 rows lower than its cell, and whatever of the symbol hangs over is cropped.
    // Those 8 rows are the white gap between labels that stand above each other.
    GrayPicture label(symbol.width, height - 8);
    peers::Paste(label, symbol, 0, -margin);
    // A pen crossed the bars out.
    if (i == damaged) peers::Paste(label, GrayPicture(label.width / 2, label.height, 0), margin, 0);
    // Centres the label in its column. With 4 columns, label 5 goes to column 1 of row 1.
    peers::Paste(page, label, i % sheet.columns * width + (width - label.width) / 2,
                 i / sheet.columns * height);
  }
  return page;
}

// A text that is reported twice counts once here, so these tests can't notice a symbol that is
// told double.
std::set<std::string> TextsOn(const GrayPicture& page) {
  std::set<std::string> texts;
  for (const DecodeResult& result : ScanPicture(page)) texts.insert(ToUtf8(result.Text()));
  return texts;
}

TEST(Sheets, AreReadLabelByLabel) {
  for (const Sheet& sheet : kSheets) {
    std::set<std::string> expected;
    for (int i = 0; i < sheet.columns * sheet.rows; ++i) expected.insert(TextOf(sheet, i));
    EXPECT_EQ(TextsOn(Draw(sheet)), expected) << sheet.what;
  }
}

// A low label whose bars run into each other, beside a tall one that anybody reads.
TEST(Sheets, HideNoBlurredLabelBesideAClearOne) {
  const struct {
    int zint;
    const char* text;
  } labels[] = {{18, "A4711815B"},     {1, "4711-0815"},      {8, "KORVO-39"},
                {25, "KORVO-93"},      {20, "Korvo-4711"},    {13, "4006381333931"},
                {13, "4006381"},       {34, "03600029145"},   {37, "0123456"},
                {7, "31415926"},       {3, "31415926"},       {47, "31415926"},
                {29, "0950110153001"}, {30, "0950110153001"}, {31, "[01]90012345678908"}};
  const auto tall = peers::DrawZint({.symbology = 20, .height = 200}, "Clear", 2);
  for (const auto& [zint, text] : labels) {
    const auto drawn = peers::DrawZint({.symbology = zint, .height = 30}, text, 1.6);
    const auto blurred = peers::AddNoise(peers::Blur(drawn, 0.8), 2, 1);
    // The page is held to what the blurred label says alone, not to the text it was drawn from,
    // since the reader may add or leave out check digits and the like.
    const std::set<std::string> alone = TextsOn(blurred);
    EXPECT_EQ(alone.size(), 1) << text;
    GrayPicture page(tall.width + blurred.width, tall.height);
    peers::Paste(page, tall, 0, 0);
    for (const int top : {10, tall.height / 3, tall.height - blurred.height - 10}) {
      // Whites out the strip beside the tall label first. Otherwise the copy from the previous
      // position would stay on the page and could be read in place of the new one.
      peers::Paste(page, GrayPicture(blurred.width, tall.height), tall.width, 0);
      peers::Paste(page, blurred, tall.width, top);
      std::set<std::string> expected = alone;
      expected.insert("Clear");
      EXPECT_EQ(TextsOn(page), expected) << text << " at " << top;
    }
  }
}

// Pictures pasted on a page have edges of their own, and are darker than it.
TEST(Sheets, ReadWhatStandsInOrBesidePictures) {
  GrayPicture label(260, 85);
  peers::Paste(label, peers::DrawZint({.symbology = 34, .height = 50}, "03600029145", 1.5), 30, 0);
  const auto blurred = peers::Recolor(peers::Blur(label, 1.3), 30, 150);
  GrayPicture stripes(40, 150);
  // Pasting at -20 keeps only columns 20 to 59 of the symbol: bars without their beginning, which
  // must not yield a text.
  peers::Paste(stripes, peers::DrawZint({.symbology = 20, .height = 150}, "1", 1), -20, 0);
  const struct {
    const char *what, *text;
    GrayPicture symbol, neighbour;
  } cases[] = {
      {"blurred bars down to a picture's edge", "03600029145", blurred, GrayPicture(1, 1)},
      {"faint stripes beside a text that no check character proves", "4711815",
       peers::DrawZint({.symbology = 18, .height = 20}, "A4711815B", 2),
       peers::Recolor(stripes, 160, 180)},
  };
  for (const auto& [what, text, symbol, neighbour] : cases) {
    GrayPicture page(700, 700);
    peers::Paste(page, neighbour, 20, 20);
    // The neighbour ends at column 59 at most, so the symbol at 100 never covers it.
    peers::Paste(page, symbol, 100, 20);
    EXPECT_EQ(TextsOn(page), std::set<std::string>{text}) << what;
  }
}

// A large page is no reason to look less closely at a small symbol on it.
TEST(Sheets, HideNoTinySymbolThatStandsApart) {
  const struct {
    const char* what;
    GrayPicture symbol;
  } cases[] = {
      {"an Aztec Code of one pixel a module", peers::DrawZint({.symbology = 92}, "Korvo", 1)},
      {"a noisy Data Matrix on grey paper",
       peers::Recolor(peers::AddNoise(peers::DrawZint({.symbology = 71}, "Korvo", 1), 20, 1), 10,
                      126)},
  };
  std::set<std::string> expected = {"Korvo"};
  GrayPicture page(1240, 1754);
  // The labels start at rows 50, 200 and so on to 800, down the left side, and the tiny symbol
  // goes to the right of them.
  for (int i = 0; i < 6; ++i) {
    const std::string text = std::to_string(1000 + i);
    expected.insert(text);
    peers::Paste(page, peers::DrawZint({.symbology = 20, .height = 60}, text, 2), 50, 50 + 150 * i);
  }
  for (const auto& [what, symbol] : cases) {
    EXPECT_EQ(TextsOn(symbol), std::set<std::string>{"Korvo"}) << what;
    // Each case gets a fresh copy. Both symbols say "Korvo", so one left over from the first case
    // would hide that the second was missed.
    GrayPicture full = page;
    peers::Paste(full, symbol, 700, 700);
    EXPECT_EQ(TextsOn(full), expected) << what;
  }
}

// Where no check character proves a text, bars beside it that nobody reads speak against it.
TEST(Sheets, LoseNoMoreThanADamagedLabel) {
  const Sheet sheet{"", 3, 2, 12, {1240, 900}, 2, 20260101};
  // Label 10 of two columns is the left one in row 5, with labels above, below and beside it. Only
  // its text, 20260111, may be missing.
  constexpr int kDamaged = 10;
  std::set<std::string> expected;
  for (int i = 0; i < sheet.columns * sheet.rows; ++i) {
    if (i != kDamaged) expected.insert(TextOf(sheet, i));
  }
  EXPECT_EQ(TextsOn(Draw(sheet, kDamaged)), expected);
}

// What its own bars say decides whether a label is told, not what happened to the next one.
TEST(Sheets, KeepLabelsBesideBarsThatNobodyReads) {
  const auto draw = [](const char* text) {
    return peers::DrawZint({.symbology = 3, .height = 60}, text, 2);
  };
  GrayPicture unread = draw("15400141288763");
  // Both ends of the bars are whited out, 50 columns each. What is left still looks like bars but
  // has neither start nor stop.
  peers::Paste(unread, GrayPicture(50, unread.height), 0, 0);
  peers::Paste(unread, GrayPicture(50, unread.height), unread.width - 50, 0);
  // The last digit of the first text is a right check digit and is left out: 0400638133393 gives
  // 1. In the second it is 2, which proves nothing, so all 14 digits stay. The third has 12 digits
  // and keeps them all, although its 9 would fit.
  const struct {
    const char* text;
    std::set<std::string> read;  // without the check digit
  } cases[] = {{"04006381333931", {"0400638133393"}},
               {"04006381333932", {"04006381333932"}},
               {"040063813339", {"040063813339"}}};
  for (const auto& [text, read] : cases) {
    const GrayPicture label = draw(text);
    GrayPicture page(label.width + unread.width, 160);
    peers::Paste(page, label, 0, 20);
    peers::Paste(page, unread, label.width, 20);
    EXPECT_EQ(TextsOn(page), read) << text;
  }
}

}  // namespace
}  // namespace korvo::scanner
