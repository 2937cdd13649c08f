/*
 * Decodes grids of modules as ECC 200 symbols, the newer Data Matrix kind, and compares the text
 * or bytes with what the writer was given. DataMatrixSizeTable and DataMatrixLayout tell the tests
 * where codewords lie, so that Damage can put a known number of errors into each block. Further
 * tests cover two orders of check words, texts and bytes that change between encodations, and
 * grids that must be refused: noise within proper edges, and a proper symbol with one edge spoilt.
 */
#include "scanner/matrix/data_matrix/data_matrix_ecc200_decoder.h"

#include <gtest/gtest.h>

#include <random>

#include "symbology/data_matrix_layout.h"
#include "tests/support/random_texts.h"
#include "tests/support/zint_grid.h"

namespace korvo::scanner {
namespace {

using symbology::DataMatrixLayout;
using symbology::DataMatrixSize;
using symbology::DataMatrixSizeTable;

constexpr int kDataMatrix = 71;

std::string Read(const GrayImage& modules) {
  const auto text = DataMatrixEcc200Decoder::Decode(modules);
  return text ? ToUtf8(text->GetText()) : "(unreadable)";
}

// Inverts one module of each codeword from the first on.
GrayImage Damage(GrayImage modules, const DataMatrixSize& size, int codewords,
                 std::mt19937& random) {
  const auto& order = DataMatrixLayout::Of(size).codewordModules;
  // The order has eight modules for each codeword: codeword 3 is at 24 to 31. One flip per
  // codeword makes just as many wrong codewords as asked for, and the copy leaves the caller's
  // grid intact.
  for (int i = 0; i < codewords; ++i) modules.Data()[order[8 * i + random() % 8]] ^= 255;
  return modules;
}

// Codewords are dealt out to the blocks in turn, so that the first n * blocks of them are n of
// each.
TEST(DataMatrixEcc200Decoder, ReadsEverySizeUpToItsCapacityOfErrors) {
  std::mt19937 random(1);
  for (size_t i = 0; i < DataMatrixSizeTable::kSizes.size(); ++i) {
    const DataMatrixSize& size = DataMatrixSizeTable::kSizes[i];
    // All characters are ASCII, which needs one codeword for each at most, so the longest text
    // fits with two codewords to spare.
    for (const int length : {1, size.dataCodewords / 2, size.dataCodewords - 2}) {
      const std::string text = RandomText(random, length, "0123456789abcdefghijklmnop-:/XY");
      const GrayImage modules =
          peers::ZintGrid({.symbology = kDataMatrix, .option2 = static_cast<int>(i) + 1}, text);
      ASSERT_EQ(modules.Width(), size.columns);
      // Two check words mend one wrong codeword of a block: 620 in ten blocks are 62 each, which
      // mend 31, so 310 codewords are damaged.
      const int capacity = size.ecCodewords / size.blocks / 2;
      EXPECT_EQ(Read(Damage(modules, size, capacity * size.blocks, random)), text);
      // Starts from the intact grid again, with one error too many in every block.
      const std::string worse = Read(Damage(modules, size, (capacity + 1) * size.blocks, random));
      EXPECT_TRUE(worse == text || worse == "(unreadable)") << text << " became " << worse;
    }
  }
}

// 1558 data codewords do not go evenly into ten blocks. Writers disagree on which of them gets the
// first check word.
TEST(DataMatrixEcc200Decoder, ReadsTheLargestSizeInBothOrdersOfItsCheckWords) {
  const DataMatrixSize& size = *DataMatrixSizeTable::Find(144, 144);
  const std::string text(1500, 'x');
  const GrayImage modules =
      peers::ZintGrid({.symbology = kDataMatrix, .option2 = DataMatrixSizeTable::kSquares}, text);
  EXPECT_EQ(Read(modules), text);
  const auto& order = DataMatrixLayout::Of(size).codewordModules;
  GrayImage other = modules;
  for (int i = 0; i < size.ecCodewords; ++i) {
    // 1558 = 155 * 10 + 8: a writer that goes on dealing gives the first check word to the ninth
    // block, one that starts afresh to the first. Moving two places within each ten turns the one
    // order into the other: place 0 takes the word from 2, place 8 that from 0.
    const int from = i / size.blocks * size.blocks + (i + 2) % size.blocks;
    for (int bit = 0; bit < 8; ++bit) {
      const auto place = [&](int word) { return order[8 * (size.dataCodewords + word) + bit]; };
      other.Data()[place(i)] = modules.Data()[place(from)];
    }
  }
  EXPECT_EQ(Read(other), text);
}

TEST(DataMatrixEcc200Decoder, ReadsWhatWritersMakeOfTexts) {
  const struct {
    peers::ZintSettings settings;
    std::string text, expected = text;
  } cases[] = {
      {{}, "0123456789012345678901"},
      {{}, "A1B2C3D4E5F6G7H8I9J0KLMNOPQRSTUVWXYZ"},
      {{}, "all of this is lower case, mostly so 12"},
      {{}, "ABC>DEF*123 XYZ\rABC>DEF*123 XYZ\rQ"},
      {{}, "!\"#$%&'()*+,-./0123:;<=>?@ABC[\\]^!\"#$%&'()*+,-./"},
      {{}, "Pr\u00fcfung \u00e4\u00f6\u00fc \u00c4\u00d6\u00dc \u00df"},
      {{.inputMode = 0}, std::string("\0\1\2\xC3\xA9 a\0", 8)},
      {{.inputMode = 0}, std::string(300, '\x80') + "caf\xC3\xA9", ""},
      {{.eci = 26}, "\u70b9\u8317 \u00e9"},
      {{.eci = 20}, "\u70b9\u8317"},
      {{.eci = 170}, "plain"},
      {{.inputMode = 2},
       "[01]04012345123456[10]ABC[21]7",
       "\uF8F10104012345123456"
       "10ABC\uF8F1"
       "217"},
      {{},
       "[)>\x1E"
       "05\x1D"
       "0104012345123456\x1E\x04"},
      {{},
       "[)>\x1E"
       "06\x1D"
       "1JABC\x1D"
       "2K5\x1E\x04"},
      {{.appendPlace = 2, .appendCount = 3, .appendId = "1002"}, "part"},
  };
  for (auto c : cases) {
    c.settings.symbology = kDataMatrix;
    if (c.expected.empty()) {
      // 300 bytes are more than the 249 whose length Base 256 can tell in one codeword.
      for (int i = 0; i < 300; ++i) c.expected += "\u0080";
      // Without a character set given, the two bytes of a UTF-8 letter are read as two characters.
      c.expected += "caf\u00c3\u00a9";
    }
    EXPECT_EQ(Read(peers::ZintGrid(c.settings, c.text)), c.expected);
  }
}

// Writers change between all encodations here.
TEST(DataMatrixEcc200Decoder, ReadsAnyBytes) {
  constexpr std::string_view kAlphabets[] = {"0123456789",        "ABCDEFGHIJKL 0123",
                                             "abcdefghijkl 0123", "AB12*>\r ",
                                             "A1!$%&()+,-./:;<=", "\x80\xA0\xFF\x01z"};
  std::mt19937 random(2);
  for (int i = 0; i < 500; ++i) {
    std::string bytes;
    for (int piece = 0; piece < 4; ++piece) {
      bytes += RandomText(random, 1, 20, kAlphabets[random() % std::size(kAlphabets)]);
    }
    const auto read = DataMatrixEcc200Decoder::Decode(
        peers::ZintGrid({.symbology = kDataMatrix, .inputMode = 0}, bytes));
    ASSERT_TRUE(read) << bytes;
    EXPECT_EQ(read->GetBytes(), std::vector<uint8_t>(bytes.begin(), bytes.end()));
  }
}

// Whatever stands in a grid with a Data Matrix's edges.
TEST(DataMatrixEcc200Decoder, FindsNoTextInNoise) {
  std::mt19937 random(3);
  int texts = 0;
  for (int round = 0; round < 400; ++round) {
    for (const DataMatrixSize& size : DataMatrixSizeTable::kSizes) {
      if (size.columns > 36 && round > 3) continue;
      GrayImage modules(size.columns, size.rows);
      for (uint8_t& module : modules.Data()) module = static_cast<uint8_t>(random());
      for (int x = 0; x < size.columns; ++x) {
        // The edges agree in the corners whichever is painted last: sides are even, so the last
        // module of the top row is light both times, and the last one of the right column dark.
        modules.Row(0)[x] = x % 2 ? 255 : 0;
        modules.Row(size.rows - 1)[x] = 0;
      }
      for (int y = 0; y < size.rows; ++y) {
        modules.Row(y)[0] = 0;
        modules.Row(y)[size.columns - 1] = y % 2 ? 0 : 255;
      }
      texts += DataMatrixEcc200Decoder::Decode(modules).has_value();
    }
  }
  EXPECT_EQ(texts, 0);
}

TEST(DataMatrixEcc200Decoder, RefusesGridsWithoutItsEdges) {
  const GrayImage modules = peers::ZintGrid({.symbology = kDataMatrix}, "edges");
  const int last = modules.Width() - 1;
  EXPECT_EQ(Read(modules), "edges");
  for (int side = 0; side < 4; ++side) {
    GrayImage wrong = modules;
    for (int i = 0; i <= last; ++i) {
      uint8_t& module = side == 0   ? wrong.Row(0)[i]
                        : side == 1 ? wrong.Row(i)[last]
                        : side == 2 ? wrong.Row(last)[i]
                                    : wrong.Row(i)[0];
      // The dashed sides, top and right, become solid; the solid ones, bottom and left, become
      // dashed.
      module = side < 2 ? 0 : i % 2 ? 255 : 0;
    }
    EXPECT_EQ(Read(wrong), "(unreadable)") << side;
  }
  // ECC 200 has even sides only.
  EXPECT_EQ(Read(GrayImage(11, 11)), "(unreadable)");
}

}  // namespace
}  // namespace korvo::scanner
