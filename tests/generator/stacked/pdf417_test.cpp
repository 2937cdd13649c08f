/*
 * Tests PDF417 at three depths: codewords straight from Pdf417DataEncoder, finished patterns
 * against zint, and symbols that zxing reads back from a drawing. Settings and Pattern lead text
 * through the factory to rows of modules; CodewordsOf and GridOf go the other way, from the rows
 * to codewords and dimensions. Both count on a line end behind every row, the last included. Level
 * 0 is the default, so sizes expected here include two check codewords.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "common/errors.h"
#include "extras/generator/more_renderers.h"
#include "generator/renderer_factory.h"
#include "generator/stacked/pdf417_data_encoder.h"
#include "symbology/pdf417_tables.h"
#include "tests/support/caller_settings.h"
#include "tests/support/pattern_picture.h"
#include "tests/support/random_texts.h"
#include "tests/support/zint_peer.h"
#include "tests/support/zxing_peer.h"

namespace korvo::generator {
namespace {

using Mode = Pdf417DataMode;
using Codewords = Pdf417Codewords;

GeneratorSettings Settings(const Text& text, Mode mode = Mode::Auto, int level = 0) {
  GeneratorSettings settings = CallerSettings();
  settings.symbology = SymbologyType::Pdf417;
  settings.pdf417DataMode = mode;
  settings.pdf417Ecl = static_cast<Pdf417ECL>(level);
  settings.SetData(text);
  return settings;
}

std::string PatternOf(SymbologyRenderer&& renderer) {
  renderer.PrepareEncoding();
  return renderer.GetPattern();
}

std::string Pattern(const GeneratorSettings& settings) {
  // The renderer belongs to a temporary that lasts to the end of this statement, so it outlives
  // the call. The move only makes it fit the parameter.
  return PatternOf(std::move(*SymbologyFactory::Create(settings)));
}

std::vector<uint8_t> ReadBytes(const GeneratorSettings& settings) {
  const auto readings = peers::ReadZxing(DrawPattern(Pattern(settings), 2, 6), "PDF417");
  return readings.size() == 1 ? readings[0].bytes : std::vector<uint8_t>();
}

// The codewords between the row indicators.
Codewords CodewordsOf(const GeneratorSettings& settings) {
  const std::string pattern = Pattern(settings);
  Codewords codewords;
  size_t row = 0;
  // Without a line end behind the last row, find would give npos and start would wrap to 0.
  for (size_t start = 0; start < pattern.size(); start = pattern.find('\n', start) + 1, ++row) {
    const size_t end = pattern.find('\n', start);
    // Skips 17 modules each for the start pattern and the left indicator, and stops before the
    // right indicator of 17 and the stop pattern of 18. A row of 86 modules has one codeword, at
    // 34.
    for (size_t i = start + 2 * 17; i + 17 + 18 < end; i += 17) {
      // Packs the widths of bars and spaces into one number, four bits each: 11101010111100000
      // becomes 0x31111145.
      uint32_t widths = 0;
      for (size_t module = i; module < i + 17; ++module) {
        widths =
            module == i || pattern[module] != pattern[module - 1] ? widths << 4 | 1 : widths + 1;
      }
      // Three sets of patterns take turns by row, and the index within a set is the codeword. A
      // pattern that is not found gives the length of the set.
      const auto& patterns = symbology::kPdf417Patterns[row % 3];
      codewords.push_back(std::ranges::find(patterns, widths) - std::begin(patterns));
    }
  }
  return codewords;
}

// "rows x columns"
std::string GridOf(const GeneratorSettings& settings) {
  const std::string pattern = Pattern(settings);
  // Apart from the data columns a row has 17 + 17 + 17 + 18 = 69 modules, so a width of 86 means
  // one column.
  const size_t width = pattern.find('\n');
  return std::to_string(pattern.size() / (width + 1)) + " x " + std::to_string((width - 69) / 17);
}

TEST(Pdf417, EveryLevelReadsWhenFull) {
  std::mt19937 random(21);
  for (int level = 0; level <= 8; ++level) {
    const size_t codewords = 928 - symbology::Pdf417CheckCodewords(level) - 2;  // length and mode
    // Fifteen codewords hold 44 digits, one holds two capitals, and five hold six bytes, with one
    // for each byte left over. Level 0 leaves 924 codewords: 2684 digits, 1848 capitals or 1108
    // bytes.
    const std::pair<Mode, Text> cases[] = {
        {Mode::Numeric, RandomText(random, codewords / 15 * 44, u'0', u'9')},
        {Mode::Text, RandomText(random, codewords * 2, u'A', u'Z')},
        {Mode::Byte, RandomText(random, codewords / 5 * 6 + codewords % 5, u'\0', u'\u00FF')}};
    for (const auto& [mode, text] : cases) {
      GeneratorSettings settings = Settings(text, mode, level);
      // 58 rows of 16 and 32 rows of 29 both make exactly 928 codewords, so a full text has a grid
      // that fits.
      settings.columnCount = level % 2 == 0 ? 16 : 29;
      EXPECT_EQ(ReadBytes(settings), ExpectedBytes(text)) << level << " " << static_cast<int>(mode);
      settings.pdf417Truncated = true;
      EXPECT_EQ(ReadBytes(settings), ExpectedBytes(text)) << level << ", truncated";
      // 44 more digits need 15 codewords, and the division above leaves at most 14 unused; letters
      // and bytes need even more.
      settings.SetData(text + text.substr(0, 44));
      EXPECT_THROW(Pattern(settings), InvalidCodeException) << level;
    }
  }
}

TEST(Pdf417, TextsOfAllLanguagesRead) {
  std::mt19937 random(22);
  for (int i = 0; i < 20; ++i) {
    for (const Text& text : TextsOfAllKinds(random, 1 + random() % 100)) {
      for (const Mode mode : {Mode::Text, Mode::Byte}) {
        // In text mode a tilde begins an escape, so the text might not come back as it was.
        if (mode == Mode::Text && text.find_first_of(u"~") != Text::npos) continue;
        const bool isLatin1 = std::ranges::max(text) < 256;
        // Text mode refuses Latin-1 characters above the tilde, but a text with characters beyond
        // Latin-1 is accepted.
        if (mode == Mode::Text && isLatin1 && std::ranges::max(text) > u'~') continue;
        GeneratorSettings settings = Settings(text, mode, random() % 5);
        settings.xyRatio = 1 + random() % 6;
        ASSERT_EQ(ReadBytes(settings), ExpectedBytes(text)) << ToUtf8(text);
      }
    }
  }
}

// Text mode changes between sub-modes within a text, for one character or for good.
TEST(Pdf417, TextModeReadsInEverySubMode) {
  constexpr TextView kWords[] = {u"hello", u"World", u" ", u" ",  u"ABC", u"12", u", ",
                                 u". ",    u"\n",    u"/", u"x",  u"Y",   u"7",  u"!",
                                 u"\"",    u"$3.50", u"@", u"\t", u"(",   u"-"};
  std::mt19937 random(24);
  int texts = 0;
  while (texts < 300) {
    Text text;
    // The limit is drawn anew on each pass, which favours short texts. The first word is always
    // added, so no text is empty.
    for (size_t i = 0; i <= random() % 12; ++i) text += kWords[random() % std::size(kWords)];
    // A symbol starts in text mode, so a first codeword from 900 on means that the encoder left
    // it. Such texts do not count towards the 300.
    if (Pdf417DataEncoder::Encode(text, Mode::Text)[0] >= 900) continue;  // digits, or bytes
    ASSERT_EQ(ReadBytes(Settings(text, Mode::Text)), ExpectedBytes(text)) << ToUtf8(text);
    ++texts;
  }
}

// A reader corrects a few wrong codewords without a word; zint's grids show them. Both write bytes
// above 127 alike.
TEST(Pdf417, EqualsZintModuleForModule) {
  std::mt19937 random(23);
  for (int columns = 1; columns <= 30; ++columns) {
    const int level = columns % 9;
    const int rows = std::min(90, 900 / columns);
    // Twelve codewords are set aside for the length, the mode and the control block. A negative
    // result would wrap to a huge size_t, which the next line passes over.
    const size_t room = rows * columns - symbology::Pdf417CheckCodewords(level) - 12;
    if (room > 900) continue;
    const Text text = RandomText(random, 2 + random() % room, u'\u0080', u'\u00FF');
    GeneratorSettings settings = Settings(text, Mode::Byte, level);
    settings.columnCount = columns;
    settings.pdf417Truncated = columns % 4 == 0;
    peers::ZintSettings zint{.symbology = settings.pdf417Truncated ? 56 : 55,
                             .option1 = level,
                             .option2 = columns,
                             .inputMode = 0};
    const bool isPart = columns % 3 == 0;
    if (isPart) {
      settings.symbology = SymbologyType::MacroPdf417;
      // The file number goes into the codewords 5 and 123, which zint takes as groups of three
      // digits, 005 and 123. It also counts parts from 1, so segment 6 is its part 7.
      settings.macroFileIndex = 5123;
      settings.macroSegmentIndex = 6;
      zint.appendPlace = zint.appendCount = 7;
      zint.appendId = "005123";
    }
    const std::vector<uint8_t> bytes = ExpectedBytes(text);
    std::string expected;
    for (const auto& row : peers::ZintModules(zint, std::string(bytes.begin(), bytes.end()))) {
      for (const bool dark : row) expected += dark ? '1' : '0';
      if (settings.pdf417Truncated) expected.append(16, '0');  // white beside the last bar
      expected += '\n';
    }
    // zint tells how many parts there are.
    const std::string drawn =
        isPart ? PatternOf(CountedPdf417Renderer(settings, 7)) : Pattern(settings);
    EXPECT_EQ(drawn, expected) << columns << " columns, " << text.size();
  }
}

TEST(Pdf417, CompactsAsTheStandardSays) {
  // Two characters share a codeword as 30 * first + second: A and B, 0 and 1, give 1, and C with
  // the filler gives 2 * 30 + 29 = 89. In aBC a 27 stands before each letter, first to change to
  // lower case, then to shift one letter back: 27 * 30 + 1 = 811. Digits get a 1 in front before
  // they are turned to base 900, so 0 becomes 10. Bytes begin with 924 if their number divides by
  // six, otherwise with 901.
  const struct {
    Text text;
    Mode mode;
    Codewords codewords;
  } cases[] = {
      {u"ABC", Mode::Text, {1, 89}},
      {u"aBC", Mode::Text, {810, 811, 812}},
      {u"0", Mode::Text, {902, 10}},
      // The standard's own example.
      {u"000213298174000", Mode::Numeric, {902, 1, 624, 434, 632, 282, 200}},
      {u"ABC", Mode::Numeric, {1, 89}},
      {u"A", Mode::Auto, {913, 65}},
      {u"12", Mode::Auto, {901, 49, 50}},
      {u"alcool", Mode::Byte, {924, 163, 238, 432, 766, 244}},
      {u"alcoolx", Mode::Byte, {901, 163, 238, 432, 766, 244, 120}},
      {u"A\u007F", Mode::Text, {901, 65, 127}},   // no character of text mode
      {u"a}}", Mode::Text, {901, 97, 125, 125}},  // no way to the punctuation
      {u"  ", Mode::Text, {901, 32, 32}},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(Pdf417DataEncoder::Encode(c.text, c.mode), c.codewords) << ToUtf8(c.text);
  }
}

TEST(Pdf417, ExpandsEscapesAndDropsSignsThatTheModeDoesNotHave) {
  // A tilde and three digits give a character by number, a tilde and a letter a control character:
  // ~065 is A, ~M is 13. Text mode has no ~Z and drops it. Numeric mode keeps the digits alone,
  // after ~049 has become 1. Byte mode expands nothing, nor is ~M expanded beside the euro sign.
  const struct {
    Text text;
    Mode mode;
    std::string read;
  } cases[] = {
      {u"~065~M~~~~~300~12", Mode::Auto, "A\r~~300~12"},
      {u"~065~M~~", Mode::Byte, "~065~M~~"},
      {u"~x~", Mode::Auto, "~x~"},
      {u"a~0651~Z~J2", Mode::Text, "aA1\n2"},
      {u"+49 (0)89~0499", Mode::Numeric, "4908919"},
      {u"a\u00E9~M", static_cast<Mode>(9), "a\xE9\r"},
      {u"~M\u20AC", Mode::Numeric, "~M\u20AC"},
  };
  for (const auto& c : cases) {
    const auto bytes = ReadBytes(Settings(c.text, c.mode));
    EXPECT_EQ(std::string(bytes.begin(), bytes.end()), c.read) << ToUtf8(c.text);
  }
  EXPECT_THROW(Pattern(Settings(u"1a2", Mode::Numeric)), InvalidCodeException);
  EXPECT_THROW(Pattern(Settings(u"caf\u00E9", Mode::Text)), InvalidCodeException);
  // Nothing is left to encode once the hyphen is dropped.
  EXPECT_THROW(Pattern(Settings(u"-", Mode::Numeric)), InvalidCodeException);
}

TEST(Pdf417, ChoosesRowsAndColumns) {
  // One k needs 5 codewords: length, shift, byte and two for correction. Columns end at 30, rows
  // at 90 and the whole at 928, so 25 columns by 40 rows become 29 by 32. 1108 bytes make 924
  // codewords and, with length, mode and correction, fill the 928; 1114 are too many.
  const struct {
    size_t length;
    int columns, rows;
    float ratio;
    std::string grid;  // empty: refused
  } cases[] = {
      {1, 0, 0, 0, "5 x 1"},      {1, 0, 50, 0, "5 x 1"},  // rows alone have no effect
      {1, 2, 0, 0, "3 x 2"},      {86, 0, 0, 0, "76 x 1"},   {600, 0, 0, 0, "90 x 6"},
      {600, 1, 0, 0, ""},         {100, 0, 0, 4, "11 x 8"},  {1, 40, 30, 0, "30 x 30"},
      {1, 25, 40, 0, "32 x 29"},  {1, 12, 90, 0, "58 x 16"}, {1, 1, 1, 0, ""},
      {1, 1, 5, 0, "5 x 1"},      {1, 1, 200, 0, "90 x 1"},  {1108, 30, 0, 0, "32 x 29"},
      {1108, 0, 0, 0, "58 x 16"}, {1114, 0, 0, 0, ""},       {6000, 0, 0, 0, ""},
  };
  for (const auto& c : cases) {
    GeneratorSettings settings = Settings(Text(c.length, u'k'));
    settings.columnCount = c.columns;
    settings.rowCount = c.rows;
    settings.xyRatio = c.ratio;
    if (c.grid.empty()) {
      EXPECT_THROW(Pattern(settings), InvalidCodeException) << c.length << " " << c.columns;
    } else {
      EXPECT_EQ(GridOf(settings), c.grid) << c.length << " " << c.columns << " " << c.rows;
      EXPECT_EQ(ReadBytes(settings), std::vector<uint8_t>(c.length, 'k')) << c.grid;
    }
  }
  EXPECT_THROW(Pattern(Settings(u"1", Mode::Auto, 9)), BarcodeException);
  EXPECT_EQ(Pattern(Settings(u"1", Mode::Auto, -1)), Pattern(Settings(u"1", Mode::Auto, 0)));
}

TEST(MacroPdf417, PutsTheControlBlockBehindThePadding) {
  // The segment is written with five digits and a 1 in front: 0 becomes 100000 = 111 * 900 + 100.
  // The first codeword, 10, counts itself, the fillers of 900 and the control block. With file -1
  // or segment 99999 there is no control block, and fillers take its place.
  const struct {
    int file, segment;
    Codewords codewords;  // without those for error correction
  } cases[] = {
      {0, 0, {10, 913, 65, 900, 900, 928, 111, 100, 0, 922}},
      {1234, 99998, {10, 913, 65, 900, 928, 222, 198, 1, 234, 922}},
      {999, 1, {10, 913, 65, 900, 928, 111, 101, 899, 100, 922}},
      {898, 1, {10, 913, 65, 900, 900, 928, 111, 101, 898, 922}},
      {-1, 0, {10, 913, 65, 900, 900, 900, 900, 900, 900, 900}},
      {0, 99999, {10, 913, 65, 900, 900, 900, 900, 900, 900, 900}},
  };
  for (const auto& c : cases) {
    GeneratorSettings settings = Settings(u"A");
    settings.symbology = SymbologyType::MacroPdf417;
    settings.macroFileIndex = c.file;
    settings.macroSegmentIndex = c.segment;
    settings.columnCount = 4;
    settings.rowCount = 3;
    Codewords codewords = CodewordsOf(settings);
    // Four columns by three rows make 12 codewords, and the last two are those for correction at
    // level 0.
    codewords.resize(codewords.size() - 2);
    EXPECT_EQ(codewords, c.codewords) << c.file << " " << c.segment;
    // The control block must not turn up in the text that is read.
    EXPECT_EQ(ReadBytes(settings), std::vector<uint8_t>{'A'}) << c.file;
  }
}

}  // namespace
}  // namespace korvo::generator
