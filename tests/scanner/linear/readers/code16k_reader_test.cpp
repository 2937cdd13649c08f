#include "scanner/linear/readers/code16k_reader.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <set>

#include "symbology/check_characters.h"
#include "tests/support/random_texts.h"
#include "tests/support/read_picture.h"
#include "tests/support/wear.h"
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
    const auto results = ReadPicture(picture, BarCodeReadType::Code16K);
    ASSERT_EQ(results.size(), 1) << text;
    EXPECT_EQ(ToUtf8(results[0].Text()), text);
  }
}

// Round the rows, not the lines above and below, which reach into the quiet zones.
TEST(Code16K, TellsItsCorners) {
  constexpr int kMargin = 4, kLeft = kMargin + 10, kRight = kMargin + 1;  // modules
  std::mt19937 random(3);
  for (int i = 0; i < 80; ++i) {
    const std::string text = RandomText(random, 4 + 5 * (random() % 6), 'A', 'y');
    const double module = 1.5 + random() % 30 / 10.0;
    const auto symbol = peers::DrawZint({.symbology = 23}, text, module, kMargin);
    const int quarters = i % 4;
    const auto results = ReadPicture(peers::Turn(symbol, 90 * quarters), BarCodeReadType::Code16K);
    ASSERT_EQ(results.size(), 1) << text;
    const double left = kLeft * module, right = symbol.width - kRight * module;
    const double top = kMargin * module, bottom = symbol.height - top;
    PointD corners[] = {{left, top}, {right, top}, {right, bottom}, {left, bottom}};
    int height = symbol.height, width = symbol.width;
    for (int quarter = 0; quarter < quarters; ++quarter, std::swap(width, height)) {
      for (PointD& corner : corners) corner = {height - corner.y, corner.x};
    }
    for (int corner = 0; corner < 4; ++corner) {
      const PointD off = ToDouble(results[0].points[corner]) - corners[corner];
      EXPECT_LT(std::hypot(off.x, off.y), 1.5 * module)
          << "corner " << corner << " of " << text << ", " << 90 * quarters
          << " degrees: " << off.x / module << ", " << off.y / module;
    }
  }
}

// Each symbol keeps its rows where another one stands above it, and ends a module before whatever
// stands on its right.
TEST(Code16K, IsReadBesideOtherSymbols) {
  constexpr int kModule = 2;
  const std::string texts[] = {"The first of all", "The next one, longer than that", "0123456789"};
  std::vector<peers::GrayPicture> symbols;
  for (const std::string& text : texts) {
    symbols.push_back(peers::DrawZint({.symbology = 23}, text, kModule, 1));
  }
  const auto neighbour = peers::DrawZint({.height = 100}, "Korvo", kModule, 0);
  for (const int apart : {1, 6, 12}) {
    peers::GrayPicture page(symbols[0].width + neighbour.width + 40, 3 * 160);
    int y = 20;
    for (const peers::GrayPicture& symbol : symbols) {
      peers::Paste(page, symbol, 0, y);
      y += symbol.height + apart * kModule;
    }
    // Zint's picture ends with the quiet zone and a module more.
    peers::Paste(page, neighbour, symbols[0].width + 2 * kModule, 20);
    std::multiset<std::string> found;
    for (const DecodeResult& result : ReadPicture(page, BarCodeReadType::Code16K)) {
      found.insert(ToUtf8(result.Text()));
    }
    EXPECT_EQ(found, std::multiset<std::string>(std::begin(texts), std::end(texts))) << apart;
  }
}

// Some of their bars look like one of its rows.
TEST(Code16K, LeavesLongerNumbersAlone) {
  const std::pair<int, const char*> cases[] = {
      {18, "A06249665B"},  {18, "A4749724B"},   {18, "A659604B"},
      {3, "005356584802"}, {3, "443866528907"}, {3, "977656264864"},
  };
  for (const auto& [symbology, text] : cases) {
    const auto results = ScanPicture(peers::DrawZint({.symbology = symbology}, text, 2));
    ASSERT_EQ(results.size(), 1) << text;
    const std::string read = ToUtf8(results[0].Text());
    EXPECT_NE(std::string(text).find(read), std::string::npos) << read;
    EXPECT_NE(results[0].readType, BarCodeReadType::Code16K) << text;
  }
}

// Rows of a symbol in the order given, the check characters added.
std::optional<Code16KResult> Decode(std::vector<char16_t> values) {
  const Text check = symbology::Code16KCheck({values.data(), values.size()});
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
  voted.AddVote(second.storedText);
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
