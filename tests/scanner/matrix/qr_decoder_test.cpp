/*
 * Checks the QR decoder against symbols drawn by Zint, for each version and error correction
 * level. A random text becomes an image of one pixel per module, some of its codewords are
 * damaged, and the decoder must return the text or refuse. One seeded generator feeds texts and
 * damage alike, so an added or reordered draw changes all later cases.
 */
#include "scanner/matrix/qr_decoder.h"

#include <gtest/gtest.h>

#include <random>

#include "symbology/micro_qr_tables.h"
#include "symbology/qr_layout.h"
#include "symbology/qr_tables.h"
#include "tests/peers/zint_peer.h"

namespace korvo::scanner {
namespace {

constexpr int kQrCode = 58, kMicroQr = 97;

GrayImage Modules(const peers::ZintSettings& settings, std::string_view text) {
  const auto rows = peers::ZintModules(settings, text);
  GrayImage modules(static_cast<int>(rows[0].size()), static_cast<int>(rows.size()), 255);
  for (int y = 0; y < modules.Height(); ++y) {
    for (int x = 0; x < modules.Width(); ++x) {
      if (rows[y][x]) modules.Row(y)[x] = 0;
    }
  }
  return modules;
}

std::string Read(const GrayImage& modules) {
  const auto content = QrDecoder::Decode(modules);
  // The parentheses are not among the characters of the test's texts, so a failure cannot pass for
  // a text.
  return content ? ToUtf8(content->text) : "(unreadable)";
}

std::string RandomText(std::mt19937& random, size_t length, std::string_view characters) {
  std::string text;
  while (text.size() < length) text += characters[random() % characters.size()];
  return text;
}

// Inverts one module of each codeword from the first on.
GrayImage Damage(GrayImage modules, const std::vector<symbology::QrLayout::Module>& order,
                 int codewords, std::mt19937& random) {
  for (int i = 0; i < codewords; ++i) {
    // Eight modules in a row of the order hold one codeword: i = 2 picks among 16 to 23, so none
    // is hit twice.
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
      // Three codewords are left for the mode and length, at most 20 bits in byte mode.
      const std::string text = RandomText(random, 1 + random() % (shape.DataCodewords() - 3),
                                          "0123456789abcdefghijklmnopqrstuvwxyz-:/");
      const GrayImage modules =
          Modules({.symbology = kQrCode, .option1 = level + 1, .option2 = version}, text);
      // Two check codewords mend one wrong one: 10 per block mend 5, so with 4 blocks 20 damaged
      // codewords are read and 24 are not.
      const int capacity = shape.ecCodewordsPerBlock / 2;
      EXPECT_EQ(Read(Damage(modules, order, capacity * shape.Blocks(), random)), text)
          << version << ", " << level;
      EXPECT_EQ(Read(Damage(modules, order, (capacity + 1) * shape.Blocks(), random)),
                "(unreadable)")
          << version << ", " << level;
    }
  }
}

}  // namespace
}  // namespace korvo::scanner
