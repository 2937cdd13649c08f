/*
 * Reads Aztec symbols from grids with one pixel for each module, so that no finding or sampling in
 * pictures takes part. A candidate is read from the core alone, which tells kind, layers, data
 * words and turn; Decode then takes the text from the whole grid by that layout. Find and Read go
 * through these two steps, and many tests damage, turn or replace modules between drawing and
 * reading. Some ask for the right text, others for none where error correction alone might invent
 * one.
 */
#include "scanner/matrix/aztec/aztec_symbol_candidate.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "symbology/aztec_tables.h"
#include "tests/support/random_texts.h"
#include "tests/support/zint_grid.h"

namespace korvo::scanner {
namespace {

constexpr int kAztec = 92;
constexpr int kSizes = symbology::kMaxCompactLayers + symbology::kMaxFullLayers;

// Cuts out the middle square: 11 of 15 modules begin (15 - 11) / 2 = 2 modules in. The side must
// not exceed the width of the grid.
GrayImage Core(const GrayImage& modules, int side) {
  const int edge = (modules.Width() - side) / 2;
  GrayImage core(side, side);
  for (int y = 0; y < side; ++y) std::copy_n(modules.Row(y + edge) + edge, side, core.Row(y));
  return core;
}

// As the symbol itself tells its kind and size.
std::optional<AztecSymbolCandidate> Find(const GrayImage& modules) {
  for (const int side : {AztecSymbolCandidate::kFullCore, AztecSymbolCandidate::kCompactCore}) {
    const auto symbol = AztecSymbolCandidate::Read(Core(modules, side));
    // Modules of one kind's core may by chance pass for the other's. Only a candidate whose own
    // size is that of the grid may be used with it, as its layout holds places in a grid of that
    // size.
    if (symbol && symbol->Layout().size == modules.Width()) return symbol;
  }
  return std::nullopt;
}

std::string Read(const GrayImage& modules) {
  const auto symbol = Find(modules);
  if (!symbol) return "(no symbol)";
  const auto text = symbol->Decode(modules);
  return text ? ToUtf8(text->GetText()) : "(unreadable)";
}

// A quarter turn clockwise: the top row becomes the right column.
GrayImage Turn(const GrayImage& modules) {
  const int side = modules.Width();
  GrayImage turned(side, side);
  for (int y = 0; y < side; ++y) {
    for (int x = 0; x < side; ++x) turned.Row(x)[side - 1 - y] = modules.Row(y)[x];
  }
  return turned;
}

TEST(AztecSymbolCandidate, ReadsEverySizeUpToItsCapacityOfErrors) {
  std::mt19937 random(1);
  for (int size = 1; size <= kSizes; ++size) {
    const bool isCompact = size <= symbology::kMaxCompactLayers;
    const int layers = isCompact ? size : size - symbology::kMaxCompactLayers;
    const int wordSize = symbology::AztecWordSize(layers);
    const int bits = symbology::AztecDataBits(isCompact, layers);
    for (const int share : {6, 2}) {
      // A capital takes five bits, so the text fills about a sixth or a half of the symbol, and
      // the rest goes to check words.
      const std::string text = RandomText(random, std::max(1, bits / 5 / share), "ABCDEFGHIJ");
      GrayImage modules = peers::ZintGrid({.symbology = kAztec, .option2 = size}, text);
      const auto symbol = Find(modules);
      ASSERT_TRUE(symbol) << size;
      EXPECT_EQ(symbol->isCompact, isCompact);
      EXPECT_EQ(symbol->layers, layers);

      // Two check words mend one wrong word: of 17 words with 5 of data, 12 are left and 6 may be
      // wrong.
      const int words = bits / wordSize, capacity = (words - symbol->dataWords) / 2;
      std::vector<int> order(words);
      // Shuffled numbers make each call of damage hit another word, so errors add up and none is
      // undone.
      std::ranges::generate(order, [i = 0]() mutable { return i++; });
      std::ranges::shuffle(order, random);
      const auto& places = symbol->Layout().dataModules;
      const auto damage = [&](int word) {
        // Modules that fill no whole word come first: of 104 bits in words of 6, 104 % 6 = 2 are
        // skipped, and word 3 begins at 2 + 3 * 6 = 20.
        modules.Data()[places[bits % wordSize + order[word] * wordSize + random() % wordSize]] ^=
            255;
      };
      for (int i = 0; i < capacity; ++i) damage(i);
      EXPECT_EQ(Read(modules), text) << size;
      // One or two errors too many, on top of those before. They may go unmended but must not
      // yield another text.
      for (int i = capacity; i < std::min(words, capacity + 2); ++i) damage(i);
      const std::string worse = Read(modules);
      EXPECT_TRUE(worse == text || worse == "(unreadable)") << text << " became " << worse;
    }
  }
}

TEST(AztecSymbolCandidate, KnowsHowItIsTurnedAndMendsItsCore) {
  std::mt19937 random(2);
  for (const int size : {3, 9}) {
    GrayImage modules = peers::ZintGrid({.symbology = kAztec, .option2 = size}, "CORE");
    const auto upright = Find(modules);
    ASSERT_TRUE(upright);
    const auto& message = upright->Layout().modeMessageModules;
    // Two codewords of four modules each, and a mark.
    for (const int word : {0, 3}) modules.Data()[message[4 * word + random() % 4]] ^= 255;
    // The mark stands outside the mode message, left of its first module in the upright symbol, so
    // it uses up none of the message's corrections.
    modules.Data()[message[0] - 1] ^= 255;
    for (int turns = 0; turns < 4; ++turns) {
      const auto symbol = Find(modules);
      ASSERT_TRUE(symbol) << size << " turned " << turns;
      EXPECT_EQ(symbol->rotation, turns);
      EXPECT_EQ(symbol->layers, upright->layers);
      EXPECT_EQ(symbol->dataWords, upright->dataWords);
      modules = Turn(modules);
    }
  }
}

TEST(AztecSymbolCandidate, ReadsWhatWritersMakeOfTexts) {
  const struct {
    peers::ZintSettings settings;
    std::string text, expected = text;
  } cases[] = {
      {{}, "Capitals, lower case: 0123456789 . And, so on\r\n: end"},
      {{}, "a1B2c3D4e5F6 G7,8.9 x@\\^_`|~ []{}"},
      {{.inputMode = 0}, std::string("\0\1\2\x1B\x7F a\0", 8)},
      {{.inputMode = 0}, std::string(40, '\x80'), ""},
      {{}, "Pr\u00fcfung"},
      {{.eci = 26}, "\u70b9\u8317 \u00e9"},
      {{.eci = 20}, "\u70b9\u8317"},
      {{.eci = 170}, "plain"},
      {{.inputMode = 2},
       "[01]04012345123456[10]ABC[21]7",
       "\x1D"
       "0104012345123456"
       "10ABC\x1D"
       "217"},
      // One of several symbols: what numbers them is no text.
      {{.appendPlace = 1, .appendCount = 3}, "Hello Part 2"},
      {{.appendPlace = 26, .appendCount = 26, .appendId = "No.7"}, " AB"},
      {{.eci = 26, .appendPlace = 2, .appendCount = 2}, "\u70b9"},
  };
  for (auto c : cases) {
    c.settings.symbology = kAztec;
    if (c.expected.empty()) {
      // Each byte 0x80 is read as the character U+0080, which takes two bytes in UTF-8, so text
      // and expected differ here.
      for (int i = 0; i < 40; ++i) c.expected += "\u0080";
    }
    EXPECT_EQ(Read(peers::ZintGrid(c.settings, c.text)), c.expected);
  }
}

// Writers change between all modes here.
TEST(AztecSymbolCandidate, ReadsAnyBytes) {
  constexpr std::string_view kAlphabets[] = {"0123456789,. ",
                                             "ABCDEFGHIJKL ",
                                             "abcdefghijkl ",
                                             "\x01\x1B@\\^_`|~\x7F",
                                             "!\"#$%&'()*+,-./:;<=>?[]{}\r\n ",
                                             "\x80\xA0\xFF z",
                                             "3333hijITIT"};
  std::mt19937 random(3);
  for (int i = 0; i < 1000; ++i) {
    std::string bytes = "x";  // blanks alone say nothing
    for (int piece = 0; piece < 5; ++piece) {
      // Every fiftieth text has pieces of up to 80 characters. Runs of bytes can then pass 31,
      // above which Aztec writes their length in a longer form.
      bytes +=
          RandomText(random, 1, i % 50 == 0 ? 80 : 8, kAlphabets[random() % std::size(kAlphabets)]);
    }
    const GrayImage modules = peers::ZintGrid({.symbology = kAztec, .inputMode = 0}, bytes);
    const auto symbol = Find(modules);
    ASSERT_TRUE(symbol) << bytes;
    const auto read = symbol->Decode(modules);
    ASSERT_TRUE(read) << bytes;
    EXPECT_EQ(read->GetBytes(), std::vector<uint8_t>(bytes.begin(), bytes.end()));
  }
}

// A misread mode message would make text of some, and all codewords would still agree.
TEST(AztecSymbolCandidate, TakesNoCheckWordsForText) {
  for (const int size : {1, 3, 9, 20}) {
    const GrayImage modules = peers::ZintGrid({.symbology = kAztec, .option2 = size}, "TEXT");
    auto symbol = Find(modules);
    ASSERT_TRUE(symbol && symbol->Decode(modules));
    // Three check words now count as data. The grid still fulfils the fewer check equations that
    // remain, so error correction finds nothing wrong and something else has to refuse it.
    symbol->dataWords += 3;
    EXPECT_FALSE(symbol->Decode(modules)) << size;
  }
}

// Whatever stands around a core, or instead of one.
TEST(AztecSymbolCandidate, FindsNoTextInNoise) {
  std::mt19937 random(4);
  int cores = 0, texts = 0;
  for (int round = 0; round < 50; ++round) {
    for (int size = 1; size <= kSizes; ++size) {
      // Large sizes take part in the first round only: with 36 sizes, 36 + 49 * 12 = 624 grids are
      // made, each with two cores.
      if (round > 0 && size > 12) continue;
      const GrayImage symbol = peers::ZintGrid({.symbology = kAztec, .option2 = size}, "NOISE");
      const auto candidate = Find(symbol);
      GrayImage noise = symbol;
      for (uint8_t& module : noise.Data()) module = static_cast<uint8_t>(random());
      texts += candidate->Decode(noise).has_value();
      cores += AztecSymbolCandidate::Read(Core(noise, 11)).has_value();
      cores += AztecSymbolCandidate::Read(Core(noise, 15)).has_value();
    }
  }
  EXPECT_EQ(texts, 0);
  EXPECT_LE(cores, 10);  // of some 1,300
}

// The fewer check words there are, the easier noise can be corrected into a symbol.
TEST(AztecSymbolCandidate, TrustsNoGuessesOfFewCheckWords) {
  std::mt19937 random(5);
  const GrayImage modules = peers::ZintGrid({.symbology = kAztec, .option2 = 1}, "FEW");
  auto symbol = *Find(modules);
  const int words = static_cast<int>(symbol.Layout().dataModules.size()) / 6;
  int texts = 0;
  for (int i = 0; i < 8000; ++i) {
    GrayImage noise = modules;
    for (uint8_t& module : noise.Data()) module = random() % 2 ? 255 : 0;
    // Leaves 3 to 6 check words of the 17 words that 104 modules give, each count 2000 times.
    symbol.dataWords = words - 3 - i % 4;
    texts += symbol.Decode(noise).has_value();
  }
  EXPECT_LE(texts, 4);
}

TEST(AztecSymbolCandidate, FindsNoTextOnBlankPaper) {
  for (const int size : {1, 12, 30}) {
    GrayImage modules = peers::ZintGrid({.symbology = kAztec, .option2 = size}, "CORE");
    const auto symbol = Find(modules);
    // The core stays, so the symbol is found. Light modules are zeros, and words of nothing but
    // zeros agree with zero check words, so that error correction would accept them.
    for (const uint16_t module : symbol->Layout().dataModules) modules.Data()[module] = 255;
    EXPECT_EQ(Read(modules), "(unreadable)");
  }
}

}  // namespace
}  // namespace korvo::scanner
