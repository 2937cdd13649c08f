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

struct Sheet {
  const char* what;
  int zint, columns, rows;
  Size page;
  double module;
  int firstText;
};

constexpr Sheet kSheets[] = {
    {"a pick list", 8, 1, 24, {2480, 3508}, 3, 100000},
    {"a small scan", 3, 1, 32, {600, 849}, 1.7, 20260101},
    {"small labels", 20, 4, 28, {2480, 3508}, 2.6, 100000},
    {"labels that touch", 20, 3, 30, {900, 900}, 2, 1000},
};

std::string TextOf(const Sheet& sheet, int label) {
  return std::to_string(sheet.firstText + label);
}

GrayPicture Draw(const Sheet& sheet, int damaged = -1) {
  GrayPicture page(sheet.page.width, sheet.page.height);
  const int width = page.width / sheet.columns, height = page.height / sheet.rows;
  for (int i = 0; i < sheet.columns * sheet.rows; ++i) {
    const auto symbol =
        peers::DrawZint({.symbology = sheet.zint, .height = 60}, TextOf(sheet, i), sheet.module);
    const int margin = static_cast<int>(10 * sheet.module) + 1;
    GrayPicture label(symbol.width, height - 8);
    peers::Paste(label, symbol, 0, -margin);
    // A pen crossed the bars out.
    if (i == damaged) peers::Paste(label, GrayPicture(label.width / 2, label.height, 0), margin, 0);
    peers::Paste(page, label, i % sheet.columns * width + (width - label.width) / 2,
                 i / sheet.columns * height);
  }
  return page;
}

std::set<std::string> TextsOn(const GrayPicture& page) {
  std::set<std::string> texts;
  for (const DecodeResult& result : ScanPicture(page, {})) texts.insert(ToUtf8(result.Text()));
  return texts;
}

TEST(Sheets, AreReadLabelByLabel) {
  for (const Sheet& sheet : kSheets) {
    std::set<std::string> expected;
    for (int i = 0; i < sheet.columns * sheet.rows; ++i) expected.insert(TextOf(sheet, i));
    EXPECT_EQ(TextsOn(Draw(sheet)), expected) << sheet.what;
  }
}

// Where no check character proves a text, bars beside it that nobody reads speak against it.
TEST(Sheets, LoseNoMoreThanADamagedLabel) {
  const Sheet sheet{"", 3, 2, 12, {1240, 900}, 2, 20260101};
  constexpr int kDamaged = 10;
  std::set<std::string> expected;
  for (int i = 0; i < sheet.columns * sheet.rows; ++i) {
    if (i != kDamaged) expected.insert(TextOf(sheet, i));
  }
  EXPECT_EQ(TextsOn(Draw(sheet, kDamaged)), expected);
}

}  // namespace
}  // namespace korvo::scanner
