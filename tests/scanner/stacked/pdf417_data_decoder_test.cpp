/*
 * Tests the data decoder on symbols that Zint encodes and on made-up codewords. Draw has Zint lay
 * out the modules and turns them back into codewords with a small reader of this test's own, which
 * checks the row indicators or row addresses on the way. Damage may then spoil some codewords, and
 * Read hands them to the decoder and gives the text or "(unreadable)". Since the codewords come
 * straight from modules, no image processing has a part in the results.
 */
#include "scanner/stacked/pdf417_data_decoder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "symbology/pdf417_tables.h"
#include "tests/support/random_texts.h"
#include "tests/support/zint_peer.h"

namespace korvo::scanner {
namespace {

using symbology::MicroPdf417Size;
using symbology::MicroPdf417Tables;
using symbology::Widths;
using Row = std::vector<bool>;

constexpr int kPdf417 = 55, kMicroPdf417 = 84;
constexpr int kModules = symbology::kPdf417CodewordModules;

// The widths of the bars and spaces of some modules.
Widths WidthsAt(const Row& row, int from, int modules) {
  // Each run takes four bits, the first run the highest: the modules 1101 lead through 1, 2 and
  // 0x21 to 0x211. The first module opens a run even if the one before it has the same colour, so
  // that the result depends on nothing outside the range.
  Widths widths = 0;
  for (int i = from; i < from + modules; ++i) {
    const bool isNew = i == from || row[i] != row[i - 1];
    widths = isNew ? widths << 4 | 1 : widths + 1;
  }
  return widths;
}

// A codeword is the place of its widths in the table for the row's kind. Unknown widths fail the
// test and give the size of the table, one more than the last codeword, and reading goes on.
int CodewordAt(const Row& row, int from, int table) {
  const auto& patterns = symbology::kPdf417Patterns[table];
  const auto found = std::ranges::find(patterns, WidthsAt(row, from, kModules));
  EXPECT_NE(found, std::end(patterns));
  return static_cast<int>(found - patterns);
}

// Addresses count from 1. Widths that are not in the table give kAddresses + 1.
int AddressAt(const Row& row, int from, const Widths (&addresses)[MicroPdf417Tables::kAddresses]) {
  const Widths widths = WidthsAt(row, from, MicroPdf417Tables::kAddressModules);
  return static_cast<int>(std::ranges::find(addresses, widths) - addresses) + 1;
}

struct Symbol {
  std::vector<int> codewords;
  int checkCodewords = 0;
  bool isMicro = false;
};

Symbol ReadPdf417(const std::vector<Row>& rows) {
  constexpr int kFirst = 2 * kModules;  // behind the start pattern and the row indicator
  // Besides its columns a row has a start pattern, two indicators and a stop pattern, which is one
  // module longer than the rest; the division drops that module. Two columns make 6 * 17 + 1 = 103
  // modules, and 103 / 17 - 4 is 2 again.
  const int columns = static_cast<int>(rows[0].size()) / kModules - 4;
  // The left indicator of the second row holds 3 * level + (rows - 1) % 3. At level 5 with 12 rows
  // that is 17, and 17 % 30 / 3 gives 5.
  const int level = CodewordAt(rows[1], kModules, 1) % 30 / 3;
  const symbology::Pdf417RowIndicators indicators{static_cast<int>(rows.size()), columns, level};
  Symbol symbol{{}, symbology::Pdf417CheckCodewords(level)};
  for (int y = 0; y < std::ssize(rows); ++y) {
    EXPECT_EQ(CodewordAt(rows[y], kModules, y % 3), indicators.Left(y));
    for (int i = 0; i < columns; ++i) {
      symbol.codewords.push_back(CodewordAt(rows[y], kFirst + i * kModules, y % 3));
    }
    EXPECT_EQ(CodewordAt(rows[y], kFirst + columns * kModules, y % 3), indicators.Right(y));
  }
  return symbol;
}

const MicroPdf417Size& SizeOf(const std::vector<Row>& rows) {
  const int width = static_cast<int>(rows[0].size());
  // Sizes with different columns may have equally many rows, so the width has to match too: the
  // columns, two or three addresses and the single bar that closes a row. A centre of 0 means that
  // the size has no centre address.
  return *std::ranges::find_if(MicroPdf417Tables::kSizes, [&](const MicroPdf417Size& size) {
    const int addresses = size.centre ? 3 : 2;
    return size.rows == std::ssize(rows) &&
           width == size.columns * kModules + addresses * MicroPdf417Tables::kAddressModules + 1;
  });
}

Symbol ReadMicroPdf417(const std::vector<Row>& rows) {
  const MicroPdf417Size& size = SizeOf(rows);
  Symbol symbol{{}, size.checkCodewords, true};
  for (int y = 0; y < size.rows; ++y) {
    const Row& row = rows[y];
    const int left = AddressAt(row, 0, MicroPdf417Tables::kOuterAddresses);
    EXPECT_EQ(left, MicroPdf417Tables::Below(size.left, y));
    int at = MicroPdf417Tables::kAddressModules;
    for (int i = 0; i < size.columns; ++i) {
      if (size.centre && i == size.ColumnsBeforeCentre()) {
        EXPECT_EQ(AddressAt(row, at, MicroPdf417Tables::kCentreAddresses),
                  MicroPdf417Tables::Below(size.centre, y));
        at += MicroPdf417Tables::kAddressModules;
      }
      // The left address chooses the table, not y, because the sizes start at different addresses
      // and their first rows are of different kinds.
      symbol.codewords.push_back(CodewordAt(row, at, (left - 1) % 3));
      at += kModules;
    }
    EXPECT_EQ(AddressAt(row, at, MicroPdf417Tables::kOuterAddresses),
              MicroPdf417Tables::Below(size.right, y));
  }
  return symbol;
}

Symbol Draw(const peers::ZintSettings& settings, const std::string& text) {
  const auto rows = peers::ZintModules(settings, text);
  return settings.symbology == kMicroPdf417 ? ReadMicroPdf417(rows) : ReadPdf417(rows);
}

std::string Read(const Symbol& symbol) {
  const auto text = symbol.isMicro
                        ? Pdf417DataDecoder::DecodeMicro(symbol.codewords, symbol.checkCodewords)
                        : Pdf417DataDecoder::Decode(symbol.codewords, symbol.checkCodewords);
  return text ? ToUtf8(text->text.GetText()) : "(unreadable)";
}

// Makes `unread` codewords unread and `wrong` others wrong.
Symbol Damage(Symbol symbol, int unread, int wrong, std::mt19937& random) {
  // The pointers lead into this function's own copy of the symbol, so the caller can damage the
  // same symbol again. Shuffling them keeps the unread and the wrong codewords apart, as no place
  // comes up twice.
  std::vector<int*> all;
  for (int& codeword : symbol.codewords) all.push_back(&codeword);
  std::ranges::shuffle(all, random);
  for (int i = 0; i < unread; ++i) *all[i] = Pdf417DataDecoder::kUnread;
  // A step of 1 to 900 modulo 929 cannot end where it began, so each of these codewords is really
  // wrong: 928 with a step of 1 becomes 0.
  for (int i = unread; i < unread + wrong; ++i) {
    *all[i] = static_cast<int>(*all[i] + 1 + random() % 900) % symbology::kPdf417Codewords;
  }
  return symbol;
}

// Two check codewords stay as a proof.
void ExpectLimit(const Symbol& symbol, const std::string& text, std::mt19937& random) {
  const int most = symbol.checkCodewords - 2;
  // An unread codeword uses up one check codeword and a wrong one two. All three counts are odd or
  // even as `most` is, so that the halves come out whole: 16 check codewords leave 14, spent as 0
  // unread and 7 wrong, 6 and 4, or 14 and 0. One more unread codeword must then be too much.
  for (const int unread : {most % 2, most / 4 * 2 + most % 2, most}) {
    const int wrong = (most - unread) / 2;
    EXPECT_EQ(Read(Damage(symbol, unread, wrong, random)), text) << unread << ", " << wrong;
    EXPECT_EQ(Read(Damage(symbol, unread + 1, wrong, random)), "(unreadable)");
  }
}

TEST(Pdf417DataDecoder, ReadsEverySizeUpToTheLimitOfDamage) {
  std::mt19937 random(1);
  for (int columns = 1; columns <= 30; ++columns) {
    const int level = columns % 9;
    const std::string text =
        RandomText(random, 1 + random() % 40, "ABCDEFGHIJ abcdefghij 0123456789,.;#<\n");
    // This changes 6 columns only, which go with level 6 and are drawn as 7; the other column
    // counts with levels above 5 are 7 or more already.
    const int leastColumns = level > 5 ? std::max(columns, 7) : columns;
    const Symbol symbol =
        Draw({.symbology = kPdf417, .option1 = level, .option2 = leastColumns}, text);
    EXPECT_EQ(symbol.checkCodewords, 2 << level);
    ExpectLimit(symbol, text, random);
  }
}

TEST(Pdf417DataDecoder, ReadsEveryMicroSizeUpToTheLimitOfDamage) {
  std::mt19937 random(1);
  std::string text;
  for (const MicroPdf417Size& size : MicroPdf417Tables::kSizes) {
    // The smallest symbol of so many columns that holds the text: make it just too long before.
    text = text.empty() || size.columns > 1 ? "A" : text;
    Symbol symbol;
    // The text grows by a letter until the symbol reaches the size in question. One-column sizes
    // go on from the text of the size before, which works only while they stand in ascending
    // order; otherwise the symbol would be too large at once and the assertion below would fail.
    do {
      text += static_cast<char>('A' + random() % 26);
      symbol = Draw({.symbology = kMicroPdf417, .option2 = size.columns}, text);
    } while (std::ssize(symbol.codewords) < size.Codewords());
    ASSERT_EQ(std::ssize(symbol.codewords), size.Codewords());
    ExpectLimit(symbol, text, random);
  }
}

TEST(Pdf417DataDecoder, ReadsWhatWritersMakeOfTexts) {
  const struct {
    std::string text;
    peers::ZintSettings settings = {};
    // Takes the text of the same case unless a case says otherwise, so it has to stay behind
    // `text`, which is initialized first.
    std::string expected = text;
  } cases[] = {
      {"ABC abc 123; (mixed) ~{}~ A1a.B2b"},
      {"lower UPPER lower Upper 12:34, [x]\r\n\t*"},
      {"0123456789012345678901234567890123456789012345678901234567890123456789"},
      {"text 98765432109876543210987654321098765432109876 text"},
      {"a\x01z"},  // one byte amid text
      {"\x01\x02\x03\x04\x05"},
      {"\x01\x02\x03\x04\x05\x06"},
      {"\x01\x02\x03\x04\x05\x06\x07\x08\x0B\x0C\x0E"},
      {"Gr\u00FC\u00DFe"},
      {"\u041A\u043E\u0440\u0432\u043E", {.eci = 7}},
      {"\u041A\u043E\u0440\u0432\u043E", {.eci = 26}},
      {"\u30B3\u30EB\u30DC", {.eci = 20}},
      {"\u041A\u043E\u0440\u0432\u043E", {.inputMode = 0}},  // UTF-8 without a word of it
  };
  for (const auto& c : cases) {
    for (const int symbology : {kPdf417, kMicroPdf417}) {
      peers::ZintSettings settings = c.settings;
      settings.symbology = symbology;
      EXPECT_EQ(Read(Draw(settings, c.text)), c.expected) << symbology;
    }
  }
}

TEST(Pdf417DataDecoder, TakesNoLengthBeyondTheData) {
  // Zeros throughout satisfy any Reed-Solomon check, so error correction has no reason to refuse
  // them. In the first call the length codeword is 0; in the second all eight are check codewords
  // and no data is left.
  EXPECT_EQ(Pdf417DataDecoder::Decode(std::vector<int>(8, 0), 4), std::nullopt);
  EXPECT_EQ(Pdf417DataDecoder::Decode(std::vector<int>(8, 0), 8), std::nullopt);
}

// Hardly any random codewords are a symbol, and none are to do harm.
TEST(Pdf417DataDecoder, MakesNothingOfRandomCodewords) {
  std::mt19937 random(1);
  int found = 0;
  for (int i = 0; i < 3000; ++i) {
    std::vector<int> codewords(1 + random() % 60);
    for (int& codeword : codewords) {
      codeword = random() % 8 ? static_cast<int>(random() % 929) : Pdf417DataDecoder::kUnread;
    }
    // Gives 2 to 32 check codewords, as % binds before <<. That may be more than there are
    // codewords, which the decoder has to withstand too.
    const int check = 2 << random() % 5;
    found += Pdf417DataDecoder::Decode(codewords, check).has_value();
    found += Pdf417DataDecoder::DecodeMicro(codewords, check).has_value();
  }
  EXPECT_LT(found, 3);
}

}  // namespace
}  // namespace korvo::scanner
