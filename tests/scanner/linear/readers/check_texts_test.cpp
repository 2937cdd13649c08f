/*
 * Draws random texts with zint and compares what is read with what zint prints for the same
 * settings, so no check character is computed here. Each result is described twice, before and
 * after VerifyOptionalChecks. Required check characters must be parted from the text at once,
 * optional ones only by that call.
 */
#include <gtest/gtest.h>

#include <random>

#include "extras/scanner/scan_options.h"
#include "tests/support/read_picture.h"
#include "tests/support/zint_peer.h"

// zint adds check characters and prints them under the bars. Readers must part those from the text
// that the symbology asks for, and leave the others to who wants them verified.
namespace korvo::scanner {
namespace {

using enum BarCodeReadType;

constexpr std::string_view kDigits = "0123456789", kCode11 = "0123456789-",
                           kCode39 = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ-.$/+%";

struct CheckedSymbology {
  BarCodeReadType type;
  peers::ZintSettings settings;
  std::string_view alphabet;
  int least, most;  // characters without check characters, in steps of `step`
  // Interleaved 2 of 5 encodes digits in pairs, so with one check digit the data must have an odd
  // length: 1, 3 and so on to 13.
  int step = 1;
  // Whether the reader leaves the check characters in the text until VerifyOptionalChecks is
  // called.
  bool isOptional = false;
  size_t checkCharacters = 1;
};

// Code 11 has two rows because its number of check characters depends on the length here: one up
// to 9 characters, two from 10 on.
const CheckedSymbology kSymbologies[] = {
    {EAN13, {.symbology = 13}, kDigits, 12, 12},
    {EAN8, {.symbology = 13}, kDigits, 7, 7},
    {UPCA, {.symbology = 34}, kDigits, 11, 11},
    {ITF14, {.symbology = 89}, kDigits, 13, 13},
    {DeutschePostIdentcode, {.symbology = 22}, kDigits, 11, 11},
    {DeutschePostLeitcode, {.symbology = 21}, kDigits, 13, 13},
    {IATA2of5, {.symbology = 4, .option2 = 1}, kDigits, 2, 12},
    {Code11, {.symbology = 1, .option2 = 1}, kCode11, 1, 9},
    {Code11, {.symbology = 1}, kCode11, 10, 16, 1, false, 2},
    {Interleaved2of5, {.symbology = 3, .option2 = 1}, kDigits, 1, 13, 2, true},
    {ItalianPost25, {.symbology = 3, .option2 = 1}, kDigits, 11, 11, 1, true},
    {Standard2of5, {.symbology = 7, .option2 = 1}, kDigits, 1, 12, 1, true},
    {Matrix2of5, {.symbology = 2, .option2 = 1}, kDigits, 1, 12, 1, true},
    {MSI, {.symbology = 47, .option2 = 1}, kDigits, 2, 12, 1, true},
    {Code39Standard, {.symbology = 8, .option2 = 1}, kCode39, 1, 12, 1, true},
};

TEST(CheckTexts, AreWhatZintPrintsBehindTheText) {
  std::mt19937 random(2);
  for (const CheckedSymbology& s : kSymbologies) {
    for (int i = 0; i < 15; ++i) {
      // Counts the possible lengths: from 1 to 13 in steps of 2 there are 7, and the remainder 0
      // to 6, doubled, is added to 1.
      const int steps = (s.most - s.least) / s.step + 1;
      std::string data(s.least + random() % steps * s.step, ' ');
      for (char& c : data) c = s.alphabet[random() % s.alphabet.size()];
      const std::string printed = peers::ZintPrintedText(s.settings, data);
      // Code 39's asterisks are printed, too.
      const std::string full = printed.substr(printed.find(data), data.size() + s.checkCharacters);
      const auto picture = peers::DrawZint(s.settings, data, 2 + random() % 3);
      const std::string type = std::string(NameOf(s.type)) + " ";
      const std::string parted = type + data + "|" + full.substr(data.size()) + "\n";
      DecodeResultList results = ScanPicture(picture, s.type);
      EXPECT_EQ(Describe(results), s.isOptional ? type + full + "|\n" : parted);
      // Changes the results in place, so the description above has to come first. "ABL|" becomes
      // "AB|L", while results that were parted already must stay as they are.
      VerifyOptionalChecks(results);
      EXPECT_EQ(Describe(results), parted);
    }
  }
}

}  // namespace
}  // namespace korvo::scanner
