/*
 * Encodes texts as Aztec symbols and checks them against two outside judges: ZXing must read back
 * the bytes, and zint must draw the same modules or a symbol no smaller. Symbols travel as strings
 * of '0' and '1' with a newline after each row, so patterns from both encoders compare directly
 * and the first newline gives the side. Layers are signed: -4 to -1 ask for compact symbols, 1 to
 * 32 for full ones, and 0 leaves the choice to the encoder. The random texts come from fixed
 * seeds, one for each test that needs them.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "common/errors.h"
#include "generator/matrix/aztec_high_level_encoder.h"
#include "generator/renderer_factory.h"
#include "tests/support/caller_settings.h"
#include "tests/support/pattern_picture.h"
#include "tests/support/random_texts.h"
#include "tests/support/zint_peer.h"
#include "tests/support/zxing_peer.h"

namespace korvo::generator {
namespace {

// PrepareEncoding has to run before GetPattern. Exceptions pass through to the caller, and Fit and
// the EXPECT_THROW checks depend on that.
std::string Pattern(const Text& text, int layers = 0, int errorCorrection = 23) {
  GeneratorSettings settings = CallerSettings();
  settings.symbology = SymbologyType::Aztec;
  settings.aztecLayers = layers;
  settings.SetAztecErrorCorrection(errorCorrection);
  settings.SetData(text);
  const auto renderer = SymbologyFactory::Create(settings);
  renderer->PrepareEncoding();
  return renderer->GetPattern();
}

int SideOf(const std::string& pattern) { return static_cast<int>(pattern.find('\n')); }

// Unless there is exactly one reading the result is empty, so an unread symbol fails the
// comparison with a text that is not empty.
std::vector<uint8_t> ReadBytes(const std::string& pattern) {
  const auto readings = peers::ReadZxing(DrawPattern(pattern, 2, 2), "Aztec");
  return readings.size() == 1 ? readings[0].bytes : std::vector<uint8_t>();
}

std::string ZintPattern(const Text& text, int size = 0) {
  std::string pattern;
  for (const auto& row : peers::ZintModules({.symbology = 92, .option2 = size}, ToUtf8(text))) {
    for (const bool dark : row) pattern += dark ? '1' : '0';
    pattern += '\n';
  }
  return pattern;
}

// Cuts the text to what a symbol of this size takes.
Text Fit(const Text& text, int layers) {
  // Binary search between a length taken to fit and one taken to be too long. Neither starting
  // bound is tried, so the caller must pass a text that is too long as a whole; otherwise the
  // result still lacks at least one character. With 8 characters and room for 5 it tries 4, 6 and
  // 5, then stops at 5 and 6.
  size_t fits = 0, tooLong = text.size();
  while (fits + 1 < tooLong) {
    const size_t length = (fits + tooLong) / 2;
    try {
      Pattern(text.substr(0, length), layers);
      fits = length;
    } catch (const InvalidCodeException&) {
      // Only a text that does not fit narrows the search; other exceptions end the test.
      tooLong = length;
    }
  }
  return text.substr(0, fits);
}

TEST(Aztec, EverySizeReadsWhenFull) {
  std::mt19937 random(11);
  for (int layers = -4; layers <= 32; ++layers) {
    if (layers == 0) continue;
    // A full symbol of n layers has n * (112 + 16n) bits, and a digit takes four of them. The
    // quotient is thus more digits than fit beside any error correction: 40 characters for one
    // layer, 5000 for 32.
    const size_t much = 8 + std::abs(layers) * (112 + 16 * std::abs(layers)) / 4;
    const Text texts[] = {
        RandomText(random, much, u'0', u'9'), RandomText(random, much, u'A', u'Z'),
        RandomText(random, much, u' ', u'~'), RandomText(random, much, u'\0', u'\u00FF')};
    // Takes the four kinds of text in turn: -4 gets digits, -3 capitals, and 1 capitals again,
    // since 5 % 4 is 1.
    const Text text = Fit(texts[(layers + 4) % 4], layers);
    const std::string pattern = Pattern(text, layers);
    ASSERT_EQ(ReadBytes(pattern), ExpectedBytes(text)) << layers << " layers, " << ToUtf8(text);
    // The forced size is known to hold the text, so the automatic choice must not exceed it.
    EXPECT_LE(SideOf(Pattern(text)), SideOf(pattern));
  }
}

// A reader corrects a few wrong modules without a word; zint's grids show them. The digits at the
// end take the same padding as there.
TEST(Aztec, EqualsZintModuleForModule) {
  std::mt19937 random(12);
  for (int layers = -4; layers <= 32; ++layers) {
    if (layers == 0) continue;
    // Zint numbers the compact sizes 1 to 4 and the full ones from 5, so -4 becomes 4, 1 becomes 5
    // and 32 becomes 36.
    const int zintSize = layers < 0 ? -layers : layers + 4;
    for (int i = 0; i < 3; ++i) {
      // The limit grows with the layers so that the text fits the forced size. One layer gives
      // modulo 1, hence no capitals and just the six digits; 32 layers give up to 372 capitals.
      const size_t capitals = random() % (1 + 12 * (std::abs(layers) - 1));
      const Text text =
          RandomText(random, capitals, u'A', u'Z') + RandomText(random, 6, u'0', u'9');
      EXPECT_EQ(Pattern(text, layers), ZintPattern(text, zintSize)) << ToUtf8(text);
    }
  }
}

TEST(Aztec, TextsOfAllLanguagesRead) {
  std::mt19937 random(13);
  for (int i = 0; i < 20; ++i) {
    for (const Text& text : TextsOfAllKinds(random, 1 + random() % 100)) {
      ASSERT_EQ(ReadBytes(Pattern(text, 0, random() % 100)), ExpectedBytes(text)) << ToUtf8(text);
    }
  }
}

// The last codeword of a large symbol may hold ten bits and more that are not data.
TEST(Aztec, PaddingIsNotReadAsText) {
  std::mt19937 random(14);
  // Consecutive lengths move the end of the data through the last codeword; one more capital, for
  // instance, shifts it by five bits.
  for (size_t length = 1000; length < 1024; ++length) {
    for (const Text& text :
         {RandomText(random, length, u'A', u'Z'), RandomText(random, length, u'a', u'z'),
          RandomText(random, length, u'\u0001', u'\u000D'),
          RandomText(random, length, u'\u0080', u'\u00FF')}) {
      EXPECT_EQ(ReadBytes(Pattern(text, 26)), ExpectedBytes(text)) << length;
    }
  }
}

TEST(Aztec, IsNeverLargerThanZints) {
  std::mt19937 random(15);
  for (int i = 0; i < 300; ++i) {
    const size_t length = 1 + random() % (i % 10 == 0 ? 800 : 60);
    for (const Text& text :
         {RandomText(random, length, u'0', u'9'), RandomText(random, length, u' ', u'~'),
          RandomText(random, length, u' ', u'\u00FF'),
          RandomText(random, length, u"Aab1 ,.:\r\n\t-\u00E9\u00E4")}) {
      EXPECT_LE(SideOf(Pattern(text)), SideOf(ZintPattern(text))) << ToUtf8(text);
    }
  }
}

TEST(Aztec, WritesTheFewestBits) {
  const struct {
    Text text;
    // Counts the bits of the text alone, before padding and error correction. A run of bytes costs
    // 10 bits up to 31 bytes and 21 bits up to 2078. So 62 bytes are cheapest as two short runs
    // (20), 63 as one long run (21), and 2079 need a long and a short one (31).
    size_t bits;
  } cases[] = {
      {u"A", 5},
      {u"a", 10},
      {u"aB", 20},        // one capital is shifted to
      {u"A. B", 20},      // a full stop and a space are one code
      {u"1. 2", 5 + 16},  // but not among digits
      {Text(31, u'\u00E9'), 10 + 31 * 8},
      {Text(62, u'\u00E9'), 20 + 62 * 8},
      {Text(63, u'\u00E9'), 21 + 63 * 8},
      {Text(2078, u'\u00E9'), 21 + 2078 * 8},
      {Text(2079, u'\u00E9'), 31 + 2079 * 8},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(AztecHighLevelEncoder::Encode(c.text).Size(), c.bits) << ToUtf8(c.text);
  }
}

TEST(Aztec, TakesTheSmallestSymbolOrTheLayersAskedFor) {
  EXPECT_EQ(SideOf(Pattern(u"A")), 15);
  EXPECT_EQ(SideOf(Pattern(u"A", -4)), 27);
  EXPECT_EQ(SideOf(Pattern(u"A", 2)), 23);
  EXPECT_EQ(SideOf(Pattern(Text(100, u'A'))), 31);
  EXPECT_LT(SideOf(Pattern(Text(100, u'A'), 0, 5)), SideOf(Pattern(Text(100, u'A'), 0, 95)));

  // Four compact layers have room for more codewords than the 64 that their mode message can tell.
  EXPECT_NO_THROW(Pattern(Text(100, u'A'), -4, 5));
  // 104 capitals are 520 bits or 65 codewords of eight bits, one over the limit; the 100 above
  // need 63.
  EXPECT_THROW(Pattern(Text(104, u'A'), -4, 5), InvalidCodeException);
  EXPECT_THROW(Pattern(Text(50, u'A'), -1), InvalidCodeException);
  EXPECT_THROW(Pattern(u"A", -5), BarcodeException);
  EXPECT_THROW(Pattern(u"A", 33), BarcodeException);
  // 2500 bytes are 20000 bits, more than the 19968 of 32 layers even without error correction.
  EXPECT_THROW(Pattern(Text(2500, u'\u00E9')), InvalidCodeException);
  EXPECT_THROW(Pattern(Text(1'000'000, u'\u20AC')), InvalidCodeException);
}

}  // namespace
}  // namespace korvo::generator
