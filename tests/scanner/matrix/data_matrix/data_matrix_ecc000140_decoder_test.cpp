/*
 * Decodes Data Matrix symbols of the older kind, ECC 000 to 140, from grids of modules. A symbol
 * of another writer is read first and then compared with the one that DrawEcc000140 draws for the
 * same text, which vouches for the helper that the next test relies on. The last test asks for no
 * text from noise, from an empty symbol and from a grid of a wrong size.
 */
#include "scanner/matrix/data_matrix/data_matrix_ecc000140_decoder.h"

#include <gtest/gtest.h>

#include <random>
#include <set>

#include "common/errors.h"
#include "tests/support/ecc000140_symbols.h"
#include "tests/support/random_texts.h"

namespace korvo::scanner {
namespace {

std::string Read(const GrayImage& modules) {
  const auto text = DataMatrixEcc000140Decoder::Decode(modules);
  return text ? ToUtf8(text->GetText()) : "(unreadable)";
}

// From a symbol of another writer.
TEST(DataMatrixEcc000140Decoder, ReadsAKnownSymbol) {
  constexpr int kRows[] = {0x699, 0x4AD, 0x5CA, 0x6EA, 0x30C, 0x74D,
                           0x13E, 0x579, 0x3EA, 0x49E, 0x1B7};
  GrayImage modules(13, 13);
  for (int y = 0; y < 11; ++y) {
    // The highest of 11 bits is the leftmost module. The ring around them is not painted, and the
    // text must be read without it.
    for (int x = 0; x < 11; ++x) modules.Row(y + 1)[x + 1] = kRows[y] >> (10 - x) & 1 ? 0 : 255;
  }
  EXPECT_EQ(Read(modules), "AB12-X");
  const GrayImage drawn = peers::DrawEcc000140(1, 3, "AB12-X");
  for (int y = 1; y < 12; ++y) {
    for (int x = 1; x < 12; ++x) EXPECT_EQ(drawn.Row(y)[x], modules.Row(y)[x]) << x << ", " << y;
  }
}

TEST(DataMatrixEcc000140Decoder, ReadsEveryLevelAndFormatWithErrors) {
  constexpr std::string_view kCharacters[] = {
      " 0123456789",
      " ABCDEFGHIJKLMNOPQRSTUVWXYZ",
      " ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789.,-/",
      " ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789",
      "abc{}~ XYZ!",
      "caf\xE9 \x80\xFF",
  };
  // Of a thousand modules, how many may be wrong.
  constexpr int kErrors[] = {0, 5, 15, 25, 60};
  std::mt19937 random(1);
  std::set<int> sides;
  for (int level = 0; level < 5; ++level) {
    for (int format = 1; format <= 6; ++format) {
      for (int length = 1; length < 40; length += 3) {
        const std::string text = RandomText(random, length, kCharacters[format - 1]);
        GrayImage modules = peers::DrawEcc000140(level, format, text);
        // A side of 13 has 11 * 11 = 121 bits; the highest level then bears 121 * 60 / 1000 = 7
        // errors, the second none, as 0.605 is cut off.
        const int side = modules.Width(), count = (side - 2) * (side - 2);
        sides.insert(side);
        // The first bits tell the level.
        for (int errors = count * kErrors[level] / 1000; errors > 0; --errors) {
          // Bits 0 to 18 are spared. One bit may be hit twice and be right again, so the number of
          // errors is an upper bound.
          peers::InvertBit(modules, 19 + random() % (count - 19));
        }
        const auto read = DataMatrixEcc000140Decoder::Decode(modules);
        ASSERT_TRUE(read) << level << ", " << format << ": " << text;
        EXPECT_EQ(read->GetBytes(), std::vector<uint8_t>(text.begin(), text.end()));
      }
    }
  }
  EXPECT_GT(sides.size(), 15u);
}

TEST(DataMatrixEcc000140Decoder, FindsNoTextInNoise) {
  std::mt19937 random(2);
  int texts = 0;
  for (int i = 0; i < 20'000; ++i) {
    // All odd sides from 9 to 49, some 950 times each.
    GrayImage modules(9 + 2 * (i % 21), 9 + 2 * (i % 21));
    for (uint8_t& module : modules.Data()) module = random() % 2 ? 255 : 0;
    texts += DataMatrixEcc000140Decoder::Decode(modules).has_value();
  }
  EXPECT_EQ(texts, 0);
  EXPECT_EQ(Read(peers::DrawEcc000140(0, 5, "")), "(unreadable)");
  EXPECT_EQ(Read(GrayImage(51, 51)), "(unreadable)");
}

}  // namespace
}  // namespace korvo::scanner
