/*
 * Feeds QrDecoder grids with one pixel a module, so that no finding or sampling takes part. Zint
 * draws them, the tests invert, grey, mirror or add up modules, and Read turns the outcome into a
 * text or "(unreadable)". Damage that the check words can repair must give the text back; beyond
 * that a refusal is fine but another text is not. Random numbers have fixed seeds, so a failure
 * repeats.
 */
#include "scanner/matrix/qr/qr_decoder.h"

#include <gtest/gtest.h>

#include <random>

#include "scanner/matrix/qr/qr_version_estimator.h"
#include "symbology/micro_qr_tables.h"
#include "symbology/qr_layout.h"
#include "symbology/qr_tables.h"
#include "tests/support/random_texts.h"
#include "tests/support/zint_grid.h"

namespace korvo::scanner {
namespace {

using peers::ZintGrid;

constexpr int kQrCode = 58, kMicroQr = 97;

std::string Read(const GrayImage& modules) {
  const auto symbol = QrDecoder::Decode(modules);
  return symbol ? ToUtf8(symbol->text) : "(unreadable)";
}

// Inverts one module of each codeword from the first on.
GrayImage Damage(GrayImage modules, const std::vector<symbology::QrLayout::Module>& order,
                 int codewords, std::mt19937& random) {
  for (int i = 0; i < codewords; ++i) {
    // dataOrder lists the modules bit by bit, eight to a codeword, so this hits one bit of
    // codeword i. One is enough: check words repair whole codewords, however many of their bits
    // are wrong.
    const auto [row, column] = order[8 * i + random() % 8];
    modules.Row(row)[column] ^= 255;
  }
  return modules;
}

// Codewords are dealt out to the blocks in turn, so that the first n * blocks of them are n of
// each.
TEST(QrDecoder, ReadsEveryVersionAndLevelUpToItsCapacityOfErrors) {
  std::mt19937 random(1);
  for (int version = 1; version <= 40; ++version) {
    const auto& order = symbology::QrLayout::Of(version).dataOrder;
    for (int level = 0; level < 4; ++level) {
      const auto shape = symbology::QrBlockTable::Get(version, level);
      // Three codewords are left for what precedes the text: four bits of mode and up to 16 of
      // length. Version 1 at level 0 holds 19, which makes texts of 1 to 16 characters.
      const std::string text = RandomText(random, 1 + random() % (shape.DataCodewords() - 3),
                                          "0123456789abcdefghijklmnopqrstuvwxyz-:/");
      const GrayImage modules =
          ZintGrid({.symbology = kQrCode, .option1 = level + 1, .option2 = version}, text);
      // An error costs two check words, one to find it and one to mend it, so 7 of them repair 3
      // codewords.
      const int capacity = shape.ecCodewordsPerBlock / 2;
      EXPECT_EQ(Read(Damage(modules, order, capacity * shape.Blocks(), random)), text)
          << version << ", " << level;
      const std::string worse =
          Read(Damage(modules, order, (capacity + 1) * shape.Blocks(), random));
      EXPECT_TRUE(worse == text || worse == "(unreadable)") << text << " became " << worse;
    }
  }
}

// A codeword known to be unseen takes one check word, an error two. Four are kept as proof.
TEST(QrDecoder, ReadsAroundWhatNobodyCouldSee) {
  for (int version = 1; version <= 40; version += 3) {
    const auto shape = symbology::QrBlockTable::Get(version, 3);
    const std::string text = "seen " + std::to_string(version);
    GrayImage modules = ZintGrid({.symbology = kQrCode, .option1 = 4, .option2 = version}, text);
    // Codewords go round all blocks only while the shorter ones still have data, hence the second
    // limit. Version 1 has 17 check words and 9 data codewords at this level: min(13, 9) is 9, so
    // the whole text has to come from the check words.
    const int unseen =
        shape.Blocks() * std::min(shape.ecCodewordsPerBlock - 4, shape.group1DataCodewords);
    for (int i = 0; i < 8 * unseen; ++i) {
      const auto [row, column] = symbology::QrLayout::Of(version).dataOrder[i];
      modules.Row(row)[column] = 128;
    }
    EXPECT_EQ(Read(modules), text);
  }
}

// Inverts modules outside the finder pattern with its format information, and the timing patterns.
GrayImage DamageMicro(GrayImage modules, int errors, std::mt19937& random) {
  while (errors > 0) {
    const int x = 1 + random() % (modules.Width() - 1), y = 1 + random() % (modules.Height() - 1);
    // Places passed over do not count. A module hit twice is turned back, so errors is the most
    // that can differ.
    if (x < 9 && y < 9) continue;
    modules.Row(y)[x] ^= 255;
    --errors;
  }
  return modules;
}

TEST(QrDecoder, ReadsEveryMicroQrUpToItsCapacityOfErrors) {
  const struct {
    int version, level;
    std::string text;
    int capacity;
  } cases[] = {
      {1, 0, "12345", 0},
      {1, 0, "7", 0},
      {2, 0, "0123456789", 1},
      {2, 0, "AB-C:1", 1},
      {2, 1, "98765432", 2},
      {3, 0, "01234567890123456789012", 2},
      {3, 0, "ABC $%*+-./:X", 2},
      {3, 0, "caf\u00e9 42", 2},
      {3, 1, "lower!!", 4},
      {4, 0, "fifteen letters", 3},
      {4, 1, "A4-LABEL:0815 XYZ", 5},
      {4, 2, "\u70b9\u8317\u70b9", 7},
  };
  std::mt19937 random(2);
  for (const auto& c : cases) {
    const GrayImage modules =
        ZintGrid({.symbology = kMicroQr, .option1 = c.level + 1, .option2 = c.version}, c.text);
    EXPECT_EQ(modules.Width(), symbology::MicroQrTable::Size(c.version));
    for (int i = 0; i < 100; ++i) {
      EXPECT_EQ(Read(DamageMicro(modules, c.capacity, random)), c.text) << c.version << c.level;
      // i / 20 raises the excess from one error to five: with a capacity of 7 that is 8 errors in
      // the first 20 rounds and 12 in the last.
      const std::string worse = Read(DamageMicro(modules, c.capacity + 1 + i / 20, random));
      EXPECT_TRUE(worse == c.text || worse == "(unreadable)") << c.text << " became " << worse;
    }
  }
}

TEST(QrDecoder, ReadsEveryModeAndCharacterSet) {
  constexpr int kBytes = 0, kUnicode = 1, kGs1 = 2;
  // With eci 0 the symbol names no character set. kBytes puts bytes in as they are, so the decoder
  // has to judge by them; kUnicode lets zint convert the text to the set named. Thus ECI 3 stores
  // two Latin-1 characters as C3 A9, which UTF-8 would read as one, and the named set must win.
  const struct {
    int inputMode, eci;
    std::string input, text;
  } cases[] = {
      {kUnicode, 0, "0", "0"},
      {kUnicode, 0, "007 00 0123456789012345678901", "007 00 0123456789012345678901"},
      {kUnicode, 0, "HTTP://KORVO.EXAMPLE/A%20B", "HTTP://KORVO.EXAMPLE/A%20B"},
      {kUnicode, 0, "Stra\u00dfe 12345678901234 ABCDEFGHIJKLMN",
       "Stra\u00dfe 12345678901234 ABCDEFGHIJKLMN"},
      {kUnicode, 0, "\u6771\u4eac\u90fd 100 \uff8e\uff83\uff99",
       "\u6771\u4eac\u90fd 100 \uff8e\uff83\uff99"},
      // Without a character set: UTF-8, Shift JIS, Latin-1.
      {kBytes, 0, "Gr\u00fc\u00dfe", "Gr\u00fc\u00dfe"},
      {kBytes, 0, "\u041f\u0440\u0438\u0432\u0435\u0442 \U0001F4E6",
       "\u041f\u0440\u0438\u0432\u0435\u0442 \U0001F4E6"},
      {kBytes, 0, "A \x93\x8c\x8b\x9e\x93\x73 B", "A \u6771\u4eac\u90fd B"},
      {kBytes, 0, "\x93\xfa\x96\x7b\x8c\xea 5", "\u65e5\u672c\u8a9e 5"},
      {kBytes, 0, "caf\xe9 \xe0 la cr\xe8me", "caf\u00e9 \u00e0 la cr\u00e8me"},
      {kBytes, 0, "\xc3\xde\xbb\xde\xb2\xdd 5", "\uff83\uff9e\uff7b\uff9e\uff72\uff9d 5"},
      {kBytes, 0, "\xc4\xd6\xdc\xe4\xf6\xfc\xdf", "\u00c4\u00d6\u00dc\u00e4\u00f6\u00fc\u00df"},
      {kBytes, 0, "\xe0\xe9\xe8\xf9\xe2\xea\xee\xf4\xfb",
       "\u00e0\u00e9\u00e8\u00f9\u00e2\u00ea\u00ee\u00f4\u00fb"},
      // What looks like UTF-8 is not where the symbol says so.
      {kUnicode, 3, "\u00c3\u00a9", "\u00c3\u00a9"},
      {kUnicode, 4, "Z\u0142oty", "Z\u0142oty"},
      {kUnicode, 7, "\u041f\u0440\u0438\u0432\u0435\u0442", "\u041f\u0440\u0438\u0432\u0435\u0442"},
      {kUnicode, 9, "\u0391\u03b8\u03ae\u03bd\u03b1", "\u0391\u03b8\u03ae\u03bd\u03b1"},
      {kUnicode, 12, "\u0112\u0123\u012f\u014b", "\u0112\u0123\u012f\u014b"},
      {kUnicode, 16, "\u1e03 \u0175\u0177", "\u1e03 \u0175\u0177"},
      {kUnicode, 18, "\u0218\u021b\u00ee \u20ac", "\u0218\u021b\u00ee \u20ac"},
      {kUnicode, 13, "\u0e01\u0e23\u0e38\u0e07", "\u0e01\u0e23\u0e38\u0e07"},
      {kUnicode, 17, "5 \u20ac", "5 \u20ac"},
      {kUnicode, 20, "\u6771\u4eac 5", "\u6771\u4eac 5"},
      {kUnicode, 21, "\u017dlu\u0165", "\u017dlu\u0165"},
      {kUnicode, 22, "\u0416\u0443\u043a 77", "\u0416\u0443\u043a 77"},
      {kUnicode, 23, "\u201c5 \u20ac\u201d", "\u201c5 \u20ac\u201d"},
      {kUnicode, 24, "\u0633\u0644\u0627\u0645", "\u0633\u0644\u0627\u0645"},
      {kUnicode, 25, "12 \u0416 \U0001F4E6", "12 \u0416 \U0001F4E6"},
      {kUnicode, 26, "\u0416 \U0001F4E6 12345678", "\u0416 \U0001F4E6 12345678"},
      {kUnicode, 27, "plain", "plain"},
      {kUnicode, 28, "\u53f0\u5317", "\u53f0\u5317"},
      {kUnicode, 30, "\uc11c\uc6b8", "\uc11c\uc6b8"},
      {kUnicode, 170, "plain", "plain"},
      {kBytes, 899, "\x41\xe9", "[ECI 899: A\u00e9]"},
      {kGs1, 0, "[01]04012345123456[10]AB%C[21]x9",
       "]Q3010401234512345610AB%C\x1D"
       "21x9"},
  };
  for (const auto& c : cases) {
    const GrayImage modules =
        ZintGrid({.symbology = kQrCode, .inputMode = c.inputMode, .eci = c.eci}, c.input);
    EXPECT_EQ(Read(modules), c.text) << "ECI " << c.eci;
  }
}

TEST(QrDecoder, TellsWhatElseTheSymbolHolds) {
  const peers::ZintSettings part{
      .symbology = kQrCode, .appendPlace = 3, .appendCount = 5, .appendId = "77"};
  const auto symbol = QrDecoder::Decode(ZintGrid(part, "Ende \u00fc"));
  ASSERT_TRUE(symbol);
  // The count comes first, then the place counted from 0, so the third of five gives 5 and 2,
  // followed by the number 77.
  EXPECT_EQ(symbol->appendFields, (std::array<int32_t, 3>{5, 2, 77}));
  // The bytes stay as the symbol holds them: the last letter is one Latin-1 byte, not the two of
  // UTF-8.
  EXPECT_EQ(symbol->bytes, (std::vector<uint8_t>{'E', 'n', 'd', 'e', ' ', 0xFC}));
  EXPECT_EQ(symbol->version, 1);
  EXPECT_FALSE(symbol->mirrored);
  EXPECT_EQ(symbol->kind, QrSymbol::QrCodeSymbol);
}

TEST(QrDecoder, ReadsMirroredSymbols) {
  for (const int symbology : {kQrCode, kMicroQr}) {
    GrayImage modules = ZintGrid({.symbology = symbology}, "0815");
    for (int y = 0; y < modules.Height(); ++y) {
      // Stopping at the diagonal swaps each pair once; going over the full square would swap it
      // back. The finder pattern stays in its corner.
      for (int x = 0; x < y; ++x) std::swap(modules.Row(y)[x], modules.Row(x)[y]);
    }
    const auto symbol = QrDecoder::Decode(modules);
    ASSERT_TRUE(symbol) << symbology;
    EXPECT_EQ(symbol->text, u"0815");
    EXPECT_TRUE(symbol->mirrored);
  }
}

TEST(QrDecoder, TakesZerosForNoText) {
  GrayImage modules = ZintGrid({.symbology = kQrCode, .option2 = 1}, "text");
  const int mask = QrVersionEstimator::Estimate(modules).front().mask;
  for (const auto& [row, column] : symbology::QrLayout::Of(1).dataOrder) {
    // Each module gets the colour of its mask, so that unmasking leaves zeros. All zeros also
    // satisfy the check words, and they begin with the end mark 0000, so without a refusal this
    // would pass for a sound symbol with an empty text.
    modules.Row(row)[column] = symbology::QrMaskInverts(mask, row, column) ? 0 : 255;
  }
  EXPECT_EQ(Read(modules), "(unreadable)");
}

TEST(QrDecoder, ReadsNothingIntoNoise) {
  std::mt19937 random(3);
  for (int i = 0; i < 5000; ++i) {
    // Even rounds take the Micro QR sizes 11, 13, 15 and 17, odd ones 21, 25 and 29 of versions 1
    // to 3, so it is the noise that has to be refused and not the size.
    const int size = i % 2 == 0 ? 11 + 2 * (i / 2 % 4) : 21 + 4 * (i / 2 % 3);
    GrayImage modules(size, size);
    for (uint8_t& module : modules.Data()) module = static_cast<uint8_t>(random());
    EXPECT_EQ(Read(modules), "(unreadable)") << size;
  }
  // No symbol has these sizes: they are too small, not square, between 17 and 21, or above the 177
  // of version 40.
  for (const Size size : {Size{0, 0}, {1, 1}, {10, 10}, {11, 13}, {19, 19}, {21, 25}, {181, 181}}) {
    EXPECT_FALSE(QrDecoder::Decode(GrayImage(size.width, size.height))) << size.width;
  }
}

// Where three symbols have the same mask, the sum of their modules is one, too, with the sum of
// their data: 1 for digits, 2 for letters and 8 for Kanji make a mode that there is not.
TEST(QrDecoder, TellsWhatIsWrongWithTheDataOfASymbol) {
  constexpr int kFirstMask = 1 << 8;
  GrayImage sum;
  for (const char* text : {"12345", "ABCDE", "\u70b9\u8317"}) {
    const GrayImage modules =
        ZintGrid({.symbology = kQrCode, .option1 = 1, .option2 = 1, .option3 = kFirstMask}, text);
    if (sum.IsEmpty()) sum = GrayImage(modules.Width(), modules.Height());
    // An odd number of symbols keeps what all have in common, the finder patterns and the format
    // information. Check words add up like the data, so nothing looks damaged and the trouble
    // first shows in the mode: 0001, 0010 and 1000 give 1011, which is 11.
    for (size_t i = 0; i < sum.Data().size(); ++i) sum.Data()[i] ^= modules.Data()[i];
  }
  std::string why;
  EXPECT_FALSE(QrDecoder::Decode(sum, &why));
  EXPECT_EQ(why, "data in mode 11, which is unknown");
}

}  // namespace
}  // namespace korvo::scanner
