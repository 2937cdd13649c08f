/*
 * Draws random texts as Code 93 and checks that the standard and the extended type give them back
 * with their check characters.
 */
#include <gtest/gtest.h>

#include <random>

#include "symbology/check_characters.h"
#include "symbology/full_ascii.h"
#include "tests/support/read_picture.h"
#include "tests/support/wear.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

constexpr int kZintCode93 = 25;

std::string Expected(BarCodeReadType type, const std::string& text) {
  // The check covers the characters in the bars, not those of the text: "b" stands there as a
  // shift and B, so the text is expanded first.
  const Text check = symbology::Code93Check(symbology::ExpandFullAscii93(FromUtf8(text)));
  return std::string(NameOf(type)) + " " + text + "|" + ToUtf8(check) + "\n";
}

// Some of these have shifts as check characters.
TEST(Code93, ReadsTheSymbolsOfItsTwoForms) {
  std::mt19937 random(3);
  for (int i = 0; i < 150; ++i) {
    const bool ascii = i % 2;
    std::string text(1 + random() % 12, ' ');
    for (char& c : text) {
      c = ascii ? static_cast<char>(1 + random() % 127)
                : "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ-. $/+%"[random() % 43];
    }
    const auto type = ascii ? BarCodeReadType::Code93Extended : BarCodeReadType::Code93Standard;
    auto picture = peers::DrawZint({.symbology = kZintCode93}, text, 1.5 + random() % 40 / 10.0);
    // Rounds 2 and 3 of each four are turned, so both forms are read upside down too.
    if (i % 4 > 1) picture = peers::Turn(picture, 180);
    EXPECT_EQ(Describe(ReadPicture(picture, type)), Expected(type, text));
  }
}

TEST(Code93, LeavesShiftedDataToTheFullAsciiReader) {
  // The "b" needs a shift, so the standard type has to give no result instead of the raw
  // characters.
  const auto picture = peers::DrawZint({.symbology = kZintCode93}, "Ab", 2);
  EXPECT_EQ(Describe(ReadPicture(picture, BarCodeReadType::Code93Standard)), "");
}

}  // namespace
}  // namespace korvo::scanner
