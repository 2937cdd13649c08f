/*
 * Draws random DataBar symbols with zint, turns half of them upside down and compares the
 * description of what is read with the expected text. Every third symbol is of the limited kind.
 * The fixed seed repeats the same symbols in each run.
 */
#include <gtest/gtest.h>

#include <random>

#include "symbology/check_characters.h"
#include "tests/peers/wear.h"
#include "tests/peers/zint_peer.h"
#include "tests/scanner/linear/read_picture.h"

namespace korvo::scanner {
namespace {

using enum BarCodeReadType;

std::string RandomDigits(std::mt19937& random, int count) {
  std::string digits(count, '0');
  for (char& c : digits) c = static_cast<char>('0' + random() % 10);
  return digits;
}

std::string CheckDigit(const std::string& digits) {
  return ToUtf8(*symbology::GtinCheck(FromUtf8(digits)));
}

TEST(DataBar, ReadsGtins) {
  std::mt19937 random(5);
  for (int i = 0; i < 300; ++i) {
    const bool limited = i % 3 == 0;
    std::string gtin = RandomDigits(random, 13);
    // DataBar Limited can only carry numbers that begin with 0 or 1.
    if (limited) gtin[0] = static_cast<char>('0' + random() % 2);
    // The check digit is drawn along with the 13 digits, but expected apart from them, behind the
    // bar. Modules are 1.5 to 5.4 wide.
    auto picture = peers::DrawZint({.symbology = limited ? 30 : 29}, gtin + CheckDigit(gtin),
                                   1.5 + random() % 40 / 10.0);
    if (i % 4 > 1) picture = peers::Turn(picture, 180);
    const BarCodeReadType type = limited ? DatabarLimited : DatabarOmniDirectional;
    EXPECT_EQ(Describe(ReadPicture(picture, {.readTypes = type})),
              std::string(NameOf(type)) + " (01)" + gtin + "|" + CheckDigit(gtin) + "\n");
  }
}

}  // namespace
}  // namespace korvo::scanner
