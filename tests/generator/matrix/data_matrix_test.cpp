/*
 * Checks the Data Matrix encoder from single codewords up to whole symbols, for plain and for GS1
 * data. Patterns are strings of '0' and '1' with a newline after each row; ZXing reads them back
 * and zint's modules are compared one for one. Texts are sized from DataMatrixSizeTable to fill a
 * symbol exactly or miss by little, because length fields, padding and the choice of size change
 * at those borders.
 */
#include <gtest/gtest.h>

#include <random>

#include "common/errors.h"
#include "generator/matrix/data_matrix_encoder.h"
#include "generator/renderer_factory.h"
#include "symbology/function_characters.h"
#include "tests/support/caller_settings.h"
#include "tests/support/pattern_picture.h"
#include "tests/support/random_texts.h"
#include "tests/support/zint_peer.h"
#include "tests/support/zxing_peer.h"

namespace korvo::generator {
namespace {

using symbology::DataMatrixSize;
using symbology::DataMatrixSizeTable;

// Zero for both rows and columns leaves the size to the encoder; zero for only one of them is
// refused.
std::string Pattern(const Text& text, int rows = 0, int columns = 0,
                    SymbologyType symbology = SymbologyType::DataMatrix) {
  GeneratorSettings settings = CallerSettings();
  settings.symbology = symbology;
  settings.rowCount = rows;
  settings.columnCount = columns;
  settings.SetData(text);
  const auto renderer = SymbologyFactory::Create(settings);
  renderer->PrepareEncoding();
  return renderer->GetPattern();
}

std::string Gs1Pattern(const Text& text) {
  return Pattern(text, 0, 0, SymbologyType::GS1DataMatrix);
}

// Gives an empty reading unless exactly one symbol is found, so a failed scan shows up as a
// mismatch.
peers::Reading Read(const std::string& pattern) {
  const auto readings = peers::ReadZxing(DrawPattern(pattern, 3, 3), "DataMatrix");
  return readings.size() == 1 ? readings[0] : peers::Reading();
}

// "rows x columns"
std::string SizeOf(const std::string& pattern) {
  // The newline counts as one more column: 10 x 10 is 110 characters, and 110 / 11 gives 10 rows.
  const size_t columns = pattern.find('\n');
  return std::to_string(pattern.size() / (columns + 1)) + " x " + std::to_string(columns);
}

// The longest text of bytes above 127 that a size takes.
size_t ByteCapacity(const DataMatrixSize& size) {
  // Two codewords go to the switch to bytes and to the length. From 250 bytes the length takes a
  // second codeword, so 1304 codewords hold 1301 bytes. The largest size has 1558 and is the
  // exception: a full 1556 bytes need no stated length, as they run to the end of the symbol.
  const size_t room = size.dataCodewords - 2;
  return room < 250 || room == 1556 ? room : room - 1;
}

TEST(DataMatrix, EverySizeReadsWhenFull) {
  std::mt19937 random(3);
  for (const DataMatrixSize& size : DataMatrixSizeTable::kSizes) {
    const size_t data = size.dataCodewords;
    // Each text fills the size to the last codeword: digits go two to a codeword, and the range
    // from ':' has no digits that could pair up.
    for (const Text& text :
         {RandomText(random, 2 * data, u'0', u'9'), RandomText(random, data, u':', u'\u007F'),
          RandomText(random, ByteCapacity(size), u'\u0080', u'\u00FF')}) {
      const std::string pattern = Pattern(text, size.rows, size.columns);
      ASSERT_EQ(Read(pattern).bytes, ExpectedBytes(text)) << SizeOf(pattern);
      // The automatic choice takes squares only, so a rectangle cannot be expected back.
      if (size.rows == size.columns) {
        ASSERT_EQ(Pattern(text), pattern);
      }
      // Two more digits form one pair, which is a single codeword too many.
      EXPECT_THROW(Pattern(text + text.substr(0, 2), size.rows, size.columns),
                   InvalidCodeException);
    }
  }
}

TEST(DataMatrix, EqualsZintModuleForModule) {
  std::mt19937 random(4);
  for (size_t i = 0; i < DataMatrixSizeTable::kSizes.size(); ++i) {
    const DataMatrixSize& size = DataMatrixSizeTable::kSizes[i];
    // Leaves one to three digits out, so both an unpaired last digit and a padding codeword occur.
    // With 3 data codewords, 5 digits fill all three, while 4 or 3 digits fill two and leave one
    // to pad.
    const Text text = RandomText(random, 2 * size.dataCodewords - 1 - random() % 3, u'0', u'9');
    const auto modules =
        peers::ZintModules({.symbology = 71, .option2 = static_cast<int>(i) + 1}, ToUtf8(text));
    std::string expected;
    for (const auto& row : modules) {
      for (const bool dark : row) expected += dark ? '1' : '0';
      expected += '\n';
    }
    ASSERT_EQ(Pattern(text, size.rows, size.columns), expected) << size.rows;
  }
}

TEST(DataMatrix, TextsOfAllLanguagesRead) {
  std::mt19937 random(5);
  for (int i = 0; i < 20; ++i) {
    for (const Text& text : TextsOfAllKinds(random, 1 + random() % 100)) {
      ASSERT_EQ(Read(Pattern(text)).bytes, ExpectedBytes(text)) << ToUtf8(text);
    }
  }
  // Where the length of the data takes one byte, two bytes and none.
  for (const size_t length : {249, 250, 1301, 1302, 1555, 1556}) {
    const Text text = RandomText(random, length, u'\u0080', u'\u00FF');
    // 1301 bytes just fill 1304 codewords with the switch and a length of two; 1302 move on to 144
    // x 144.
    EXPECT_EQ(Read(Pattern(text)).bytes, ExpectedBytes(text)) << length;
    EXPECT_EQ(Read(Pattern(text, 144, 144)).bytes, ExpectedBytes(text)) << length;
  }
}

TEST(DataMatrix, EncodesAsTheStandardSays) {
  using Encoder = DataMatrixEcc200Encoder;
  using Codewords = std::vector<uint16_t>;
  // The standard's own example, annex O.
  Codewords codewords = Encoder::EncodeAscii(u"123456");
  // Extends the same vector: the pairs 12, 34 and 56 become 142, 164 and 186 (130 plus the pair),
  // and five check codewords follow.
  Encoder::AppendEcc(codewords, DataMatrixSizeTable::kSizes[0]);
  EXPECT_EQ(codewords, (Codewords{142, 164, 186, 114, 25, 5, 88, 102}));
  // Digits pair from the left, so "001" gives 130 for "00" and then 50 for the single '1'; other
  // characters are their code plus one.
  EXPECT_EQ(Encoder::EncodeAscii(u"A1B001\x1D"), (Codewords{66, 50, 67, 130, 50, 30}));
  // Length and data are scrambled by position: length 1 in second place gains 44 and becomes 45,
  // and 233 in third place gains 193, which is 426 and wraps by 256 to 170.
  EXPECT_EQ(Encoder::EncodeBase256(u"\u00E9"), (Codewords{231, 45, 170}));
  codewords = {66};
  Encoder::Pad(codewords, 28);
  // The first padding codeword stays plain. Later ones add a number that depends on their position
  // and wrap only above 254: the third is 129 + 195 - 254 = 70, while the 28th is 129 + 125 = 254
  // and must not wrap.
  EXPECT_EQ(codewords[1], 129);
  EXPECT_EQ(codewords[2], 70);
  EXPECT_EQ(codewords[27], 254);
}

TEST(DataMatrix, TakesTheSmallestSquareOrTheSizeAskedFor) {
  EXPECT_EQ(SizeOf(Pattern(u"123456")), "10 x 10");
  EXPECT_EQ(SizeOf(Pattern(u"1234567890")), "12 x 12");
  // Ten letters take ten codewords, too many for the eight of 14 x 14.
  EXPECT_EQ(SizeOf(Pattern(u"ABCDEFGHIJ")), "16 x 16");
  EXPECT_EQ(SizeOf(Pattern(u"\u20AC")), "12 x 12");
  EXPECT_EQ(SizeOf(Pattern(u"ABC", 8, 18)), "8 x 18");
  // 8 x 18 exists but not turned round, and a size given by half is no request for an automatic
  // one.
  for (const auto& [rows, columns] : {std::pair{18, 8}, {10, 0}, {0, 10}, {11, 11}, {-1, -1}}) {
    EXPECT_THROW(Pattern(u"1", rows, columns), BarcodeException) << rows << " x " << columns;
  }
  // 3117 digits need 1559 codewords, one more than the largest size has; 1557 bytes are likewise
  // one too many.
  EXPECT_THROW(Pattern(Text(3117, u'1')), InvalidCodeException);
  EXPECT_THROW(Pattern(Text(1557, u'\u00E9')), InvalidCodeException);
  EXPECT_THROW(Pattern(Text(1'000'000, u'\u20AC')), InvalidCodeException);
}

// "]d2" is GS1 data, "]d1" is any other.
TEST(DataMatrix, ATypedFunctionCharacterMakesGs1Data) {
  // The typed character counts as a function character only if it comes first and the rest is
  // valid GS1 data; a later one then reads as the separator \x1D. In all other cases it must
  // survive as the letter it is.
  const struct {
    Text text;
    // The expected strings are split after \x1D because a hex escape would swallow the digits that
    // follow.
    std::string identifier, read;
  } cases[] = {
      {u"\u00E80104012345123456", "]d2", "0104012345123456"},
      {u"\u00E810ABC\u00E82112", "]d2",
       "10ABC\x1D"
       "2112"},
      {u"]d210ABC\u001D2112", "]d2",
       "10ABC\x1D"
       "2112"},
      {u"\u00E8re", "]d1", "\u00E8re"},  // a word of French
      {u"\u00E81 caf\u00E9", "]d1", "\u00E81 caf\u00E9"},
      {u"12\u00E8", "]d1", "12\u00E8"},
      {u"\u00E8", "]d1", "\u00E8"},
      {u"\u00E81\u20AC", "]d1", "\u00E81\u20AC"},
  };
  for (const auto& c : cases) {
    const peers::Reading reading = Read(Pattern(c.text));
    EXPECT_EQ(reading.identifier, c.identifier) << ToUtf8(c.text);
    EXPECT_EQ(reading.text, c.read);
  }
}

TEST(Gs1DataMatrix, JoinsElementsAndChecksThem) {
  // The brackets around identifiers vanish, while others, as in "A(B)C(1)", remain data. A
  // separator follows an element that is not last, unless its identifier, such as 01 or 17,
  // implies the length. 402 gets one although its value has a fixed number of digits.
  const struct {
    Text text;
    std::string read;
  } cases[] = {
      {u"(01)04012345123456(17)251231", "010401234512345617251231"},
      {u"(01)04012345123456(10)ABC(21)12",
       "010401234512345610ABC\x1D"
       "2112"},
      {u"(10)A(B)C(1)(21)x",
       "10A(B)C(1)\x1D"
       "21x"},
      {u"(402)12345678901234567(00)123456789012345675",
       "40212345678901234567\x1D"
       "00123456789012345675"},
  };
  for (const auto& c : cases) {
    const peers::Reading reading = Read(Gs1Pattern(c.text));
    EXPECT_EQ(reading.identifier, "]d2") << ToUtf8(c.text);
    EXPECT_EQ(std::string(reading.bytes.begin(), reading.bytes.end()), c.read);
  }
  // Refused are values that are too short or empty, an unknown identifier, text outside an
  // element, and characters that GS1 data cannot hold. The typed function character is not
  // accepted inside a value here either.
  for (const Text& bad : {Text(u"(01)123"), Text(u"(09)123"), Text(u"(10)"), Text(u"(10)(21)1"),
                          Text(u"10ABC"), Text(u"x(10)ABC"), Text(u"(10)caf\u00E9"),
                          Text(u"(10)\u0141"), Text(u"(10)\u00E8"), Text(u"(10)\uF8F1")}) {
    EXPECT_THROW(Gs1Pattern(bad), BarcodeException) << ToUtf8(bad);
  }
}

}  // namespace
}  // namespace korvo::generator
