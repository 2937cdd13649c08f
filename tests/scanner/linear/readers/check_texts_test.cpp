#include <gtest/gtest.h>

#include <random>

#include "scanner/linear/matching/check_character.h"
#include "tests/support/read_picture.h"
#include "tests/support/zint_peer.h"

// zint adds check characters and prints them under the bars: readers must part them from the text
// where the scan verifies them, and refuse others.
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
  int step = 1;
  CheckCharacter check = CheckCharacter::Required;
  size_t checkCharacters = 1;
};

const CheckedSymbology kSymbologies[] = {
    {EAN13, {.symbology = 13}, kDigits, 12, 12},
    {EAN8, {.symbology = 13}, kDigits, 7, 7},
    {UPCA, {.symbology = 34}, kDigits, 11, 11},
    {ITF14, {.symbology = 89}, kDigits, 13, 13},
    {DeutschePostIdentcode, {.symbology = 22}, kDigits, 11, 11},
    {DeutschePostLeitcode, {.symbology = 21}, kDigits, 13, 13},
    {IATA2of5, {.symbology = 4, .option2 = 1}, kDigits, 2, 12},
    {Code11, {.symbology = 1, .option2 = 1}, kCode11, 1, 9},
    {Code11, {.symbology = 1}, kCode11, 10, 16, 1, CheckCharacter::Required, 2},
    {Interleaved2of5, {.symbology = 3, .option2 = 1}, kDigits, 1, 13, 2, CheckCharacter::Optional},
    {ItalianPost25, {.symbology = 3, .option2 = 1}, kDigits, 11, 11, 1, CheckCharacter::Optional},
    {Standard2of5, {.symbology = 7, .option2 = 1}, kDigits, 1, 12, 1, CheckCharacter::Optional},
    {Matrix2of5, {.symbology = 2, .option2 = 1}, kDigits, 1, 12, 1, CheckCharacter::Optional},
    {MSI, {.symbology = 47, .option2 = 1}, kDigits, 2, 12, 1, CheckCharacter::Optional},
    {Code39Standard, {.symbology = 8, .option2 = 1}, kCode39, 1, 12, 1, CheckCharacter::Optional},
};

TEST(CheckTexts, AreWhatZintPrintsBehindTheText) {
  std::mt19937 random(2);
  for (const CheckedSymbology& s : kSymbologies) {
    for (int i = 0; i < 15; ++i) {
      const int steps = (s.most - s.least) / s.step + 1;
      std::string data(s.least + random() % steps * s.step, ' ');
      for (char& c : data) c = s.alphabet[random() % s.alphabet.size()];
      const std::string printed = peers::ZintPrintedText(s.settings, data);
      // Code 39's asterisks are printed, too.
      const std::string full = printed.substr(printed.find(data), data.size() + s.checkCharacters);
      const auto picture = peers::DrawZint(s.settings, data, 2 + random() % 3);
      for (const CheckMode mode : {CheckMode::Required, CheckMode::Optional, CheckMode::None}) {
        const bool verifies = s.check == CheckCharacter::Required ? mode != CheckMode::None
                                                                  : mode == CheckMode::Optional;
        const std::string expected = verifies ? data + "|" + full.substr(data.size()) : full + "|";
        EXPECT_EQ(Describe(ScanPicture(picture, {.readTypes = s.type, .checkMode = mode})),
                  std::string(NameOf(s.type)) + " " + expected + "\n");
      }
    }
  }
}

}  // namespace
}  // namespace korvo::scanner
