#include "scanner/linear/readers/code16k_reader.h"

#include <gtest/gtest.h>

#include <random>

#include "symbology/check_characters.h"
#include "tests/support/random_texts.h"
#include "tests/support/read_picture.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

TEST(Code16K, ReadsStacksOfAllHeights) {
  std::mt19937 random(4);
  for (int i = 0; i < 200; ++i) {
    // Set A, B or C, changing to C in some.
    const int characters = i % 4 == 3 ? 0 : 1 + random() % 35,
              pairs = i % 2 ? 2 + random() % 30 : 0;
    const int values = 1 + characters + (characters && pairs) + pairs + 2;
    if (values % 5 == 1) continue;  // zint leaves the last row out
    const std::string text = (i % 4 == 2 ? RandomText(random, characters, '\x01', '\x1F')
                                         : RandomText(random, characters, 'A', 'y')) +
                             RandomText(random, 2 * pairs, '0', '9');
    const auto picture = peers::DrawZint({.symbology = 23}, text, 1.6 + random() % 20 / 10.0);
    const auto results = ReadPicture(picture, {.readTypes = BarCodeReadType::Code16K});
    ASSERT_EQ(results.size(), 1) << text;
    EXPECT_EQ(ToUtf8(results[0].Text()), text);
  }
}

// Rows of a symbol in the order given, the check characters added.
std::optional<Code16KResult> Decode(std::vector<char16_t> values) {
  const Text check = *symbology::Code16KCheck({values.data(), values.size()});
  const size_t separator = check.find(u';');
  values.push_back(static_cast<char16_t>(std::stoi(ToUtf8(check.substr(0, separator)))));
  values.push_back(static_cast<char16_t>(std::stoi(ToUtf8(check.substr(separator + 1)))));
  DecodeResultList rows;
  for (size_t first = 0; first < values.size(); first += 5) {
    DecodeResult row({values.data() + first, 5}, BarCodeReadType::Code16K);
    row.rowNumber = static_cast<int>(first / 5) + 1;
    rows.insert(rows.begin(), row);
  }
  return Code16KReader::DecodeCandidate(rows);
}

TEST(Code16K, KnowsAllModesAndShifts) {
  // Values by EN 12323: 33 is A, 65 is a in set B and U+0001 in set A, 12 is the pair 12.
  const struct {
    std::vector<char16_t> values;
    const char* text;
  } cases[] = {
      {{0, 33, 65, 98, 65, 65, 103, 103}, "A\1a\1"},     // A, one value in B
      {{1, 104, 65, 65, 65, 105, 12, 12}, "\1\1a1212"},  // B, two in A, two in C
      {{1, 106, 12, 12, 12, 33, 103, 103}, "121212A"},   // three in C
      {{2, 12, 104, 33, 12, 105, 33, 33}, "12A12AA"},    // C, one and two in B
      {{2, 12, 106, 33, 33, 33, 99, 12}, "12AAA9912"},   // three in B
      {{3, 33, 102, 33, 103, 103, 103, 103},
       "A\x1d"
       "A"},                                           // B behind FNC1
      {{4, 12, 12, 103, 103, 103, 103, 103}, "1212"},  // C behind FNC1
      {{5, 33, 12, 103, 103, 103, 103, 103}, "A12"},   // C behind one value in B
      {{6, 33, 33, 12, 103, 103, 103, 103}, "AA12"},   // and behind two
  };
  for (const auto& [values, text] : cases) {
    const auto result = Decode(values);
    ASSERT_TRUE(result);
    EXPECT_EQ(ToUtf8(result->text), text);
  }
}

TEST(Code16K, NeedsAllRowsAndRightCheckCharacters) {
  const auto row = [](int number, Text values) {
    DecodeResult result(std::move(values), BarCodeReadType::Code16K);
    result.rowNumber = number;
    return result;
  };
  // AB12, with a reading of the second row that lost the vote.
  const DecodeResult first = row(1, {1, 33, 34, 17, 18}), second = row(2, {103, 103, 103, 13, 39});
  DecodeResult wrong = row(2, {103, 103, 103, 13, 38});
  DecodeResult voted = second;
  voted.votes.Add(second.storedText);
  voted.votes.Add(second.storedText);
  const auto result = Code16KReader::DecodeCandidate(std::vector{wrong, voted, first});
  ASSERT_TRUE(result);
  EXPECT_EQ(result->text, u"AB12");
  EXPECT_EQ(result->checkText, u"13 39");
  EXPECT_FALSE(Code16KReader::DecodeCandidate(std::vector{first, wrong}));
  EXPECT_FALSE(Code16KReader::DecodeCandidate(std::vector{first}));
  EXPECT_FALSE(Code16KReader::DecodeCandidate(std::vector{second}));
}

}  // namespace
}  // namespace korvo::scanner
