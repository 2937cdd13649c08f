#include "scanner/matrix/data_matrix/data_matrix_modes.h"

#include <gtest/gtest.h>

#include <optional>
#include <random>

namespace korvo::scanner {
namespace {

std::optional<Text> Read(std::vector<uint8_t> codewords) {
  try {
    return DataMatrixModeDispatcher(std::move(codewords)).Decode().GetText();
  } catch (const UnreadableException&) {
    return std::nullopt;
  }
}

// C40 and Text: 1600 * a + 40 * b + c + 1 in two codewords. ABC is 14, 15, 16.
constexpr uint8_t kAbcHigh = 89, kAbcLow = 233;

TEST(DataMatrixModes, ReadsWhatWritersRarelyUse) {
  const struct {
    std::vector<uint8_t> codewords;
    std::optional<Text> text;
  } cases[] = {
      {{66, 67, 129, 68}, u"AB"},  // nothing behind the first padding counts
      {{142, 130}, u"1200"},
      {{235, 66}, u"\u00C1"},
      {{66, 232, 67}, u"A\uF8F1B"},
      // Place and file of structured append are no text.
      {{233, 66, 67, 68, 69}, u"D"},
      // Macros count in front only.
      {{236, 66}, u"[)>\u001E05\u001DA\u001E\u0004"},
      {{66, 237, 67}, u"AB"},
      // C40 until it is ended, or until a single codeword is left.
      {{230, kAbcHigh, kAbcLow, 254, 66}, u"ABCA"},
      {{230, kAbcHigh, kAbcLow, 66}, u"ABCA"},
      {{239, kAbcHigh, kAbcLow, 66}, u"abcA"},
      {{238, kAbcHigh, kAbcLow, 66}, u"ABCA"},
      // Shift 2 with 27 is FNC1; upper shift lasts for one character.
      {{230, 10, 135}, u"\uF8F1A"},
      {{230, 10, 255, kAbcHigh, kAbcLow}, u"\u00C1ABC"},
      // EDIFACT ends after two of four values, and the rest of the codeword with it.
      {{240, 0x04, 0x27, 0xC0, 66}, u"ABA"},
      // Character sets with numbers of one, two and three codewords.
      {{241, 27, 235, 68, 235, 42}, u"\u00E9"},
      {{241, 128, 5, 66}, u"[ECI 131: A]"},
      {{241, 192, 1, 1, 66}, u"[ECI 16383: A]"},
      // What is cut off, and pairs that stand for no characters.
      {{241}, std::nullopt},
      {{230, 255, 255, 66}, std::nullopt},
      {{231, 44 + 5, 66}, std::nullopt},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(Read(c.codewords), c.text) << ::testing::PrintToString(c.codewords);
  }
}

TEST(DataMatrixModes, SurvivesAnyCodewords) {
  std::mt19937 random(1);
  for (int i = 0; i < 100'000; ++i) {
    std::vector<uint8_t> codewords(1 + random() % 30);
    for (uint8_t& codeword : codewords) codeword = static_cast<uint8_t>(random());
    codewords[0] = static_cast<uint8_t>(230 + random() % 12);
    Read(std::move(codewords));
  }
}

}  // namespace
}  // namespace korvo::scanner
