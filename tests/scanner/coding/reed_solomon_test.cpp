/*
 * Checks the Reed-Solomon decoder on blocks that others encoded and on random ones built here by
 * polynomial division. Damage spoils a block and tells which of the wrong places count as
 * erasures, and ExpectCorrectedUpToCapacity demands the true codewords back as long as the check
 * words suffice. Beyond that limit the decoder may refuse or settle on another valid codeword, and
 * malformed input must be refused. The random generators have fixed seeds, so each run sees the
 * same damage.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <numeric>
#include <random>

#include "scanner/coding/reed_solomon_decoder.h"

namespace korvo::scanner {
namespace {

using symbology::GaloisField;

// The codewords are the data followed by `checkWords` check words, the highest coefficient first.
// The field is only referred to, so it has to outlive the block.
struct Block {
  const char* name;
  const GaloisField& field;
  int firstRoot;
  int checkWords;
  std::vector<int> codewords;
};

// What others wrote: the example of ISO/IEC 16022, and "KORVO BARCODE 0123456789" as
// `zint --verbose` encodes it.
const std::vector<Block>& KnownBlocks() {
  static const std::vector<Block> blocks = {
      {"ISO/IEC 16022", symbology::DataMatrixField(), 1, 5, {142, 164, 186, 114, 25, 5, 88, 102}},
      {"Data Matrix", symbology::DataMatrixField(), 1, 14, {230, 154, 128, 223, 36,  96,  16,  104,
                                                            114, 254, 70,  33,  131, 153, 175, 197,
                                                            219, 129, 122, 196, 68,  127, 57,  198,
                                                            159, 98,  209, 96,  177, 247, 223, 51}},
      {"QR Code", symbology::QrField(), 0, 16, {0x20, 0x73, 0x9C, 0x9B, 0xD1, 0x70, 0xFC, 0xCC,
                                                0xB8, 0x8A, 0xA6, 0x84, 0x0A, 0x03, 0x15, 0x9A,
                                                0x9A, 0x40, 0xEC, 0x11, 0xEC, 0x11, 0xEC, 0x11,
                                                0xEC, 0x11, 0xEC, 0x11, 0x70, 0xF7, 0xB5, 0x28,
                                                0x7C, 0xE3, 0x15, 0x67, 0xDF, 0xF4, 0xBC, 0xEB,
                                                0xCC, 0x86, 0x83, 0x36}},
      {"PDF417", symbology::Pdf417Field(), 1, 8, {16,  314, 531, 446, 30,  512, 423, 146,
                                                  840, 32,  94,  156, 218, 299, 900, 900,
                                                  280, 511, 420, 821, 920, 194, 165, 278}},
  };
  return blocks;
}

// `errors` and `erasures` different places of the block, with wrong codewords in them.
std::vector<int> Damage(Block block, int errors, int erasures, std::mt19937& random,
                        std::vector<int>& erased) {
  std::vector<int> places(block.codewords.size());
  std::iota(places.begin(), places.end(), 0);
  // After the shuffle the first `errors` places are the errors and the next ones the erasures, so
  // no place is both. Together they must not exceed the length of the block.
  std::shuffle(places.begin(), places.end(), random);
  const int size = block.field.Size();
  for (int i = 0; i < errors + erasures; ++i) {
    int& codeword = block.codewords[places[i]];
    // The offset lies between 1 and size - 1, so the codeword always changes yet stays in the
    // field: with 929 elements, 928 and an offset of 2 become 1.
    codeword = (codeword + 1 + static_cast<int>(random() % (size - 1))) % size;
  }
  // Only the erasures are told to the caller; the decoder has to find the errors itself.
  erased.assign(places.begin() + errors, places.begin() + errors + erasures);
  return block.codewords;
}

void ExpectCorrectedUpToCapacity(const Block& block, int rounds) {
  const ReedSolomonDecoder decoder(block.field, block.firstRoot);
  std::mt19937 random(7);
  std::vector<int> erased;
  for (int round = 0; round < rounds; ++round) {
    const int erasures = static_cast<int>(random() % (block.checkWords + 1));
    // An error costs two check words, for its place and its value, an erasure only one. With 8
    // check words and 3 erasures 2 errors are left, and one check word is to spare.
    const int errors = (block.checkWords - erasures) / 2;
    const auto damaged = Damage(block, errors, erasures, random, erased);
    ASSERT_EQ(decoder.Decode(damaged, block.checkWords, erased), block.codewords)
        << block.name << ", " << errors << " errors, " << erasures << " erasures";
  }
}

TEST(ReedSolomon, CorrectsWhatOthersEncodedUpToCapacity) {
  for (const Block& block : KnownBlocks()) {
    EXPECT_EQ(
        ReedSolomonDecoder(block.field, block.firstRoot).Decode(block.codewords, block.checkWords),
        block.codewords)
        << block.name;
    ExpectCorrectedUpToCapacity(block, 300);
  }
}

TEST(ReedSolomon, CorrectsAztecAndTheLargestBlocks) {
  const std::tuple<const GaloisField&, int, int> sizes[] = {
      {symbology::AztecField(4), 2, 5},       {symbology::AztecField(6), 20, 20},
      {symbology::AztecField(8), 150, 90},    {symbology::AztecField(10), 400, 110},
      {symbology::AztecField(12), 1264, 400}, {symbology::Pdf417Field(), 416, 512}};
  std::mt19937 random(3);
  for (const auto& [field, dataWords, checkWords] : sizes) {
    // The places of the check words stay zero at first, which multiplies the data by x to the
    // power of `checkWords` before the division.
    std::vector<int> data(dataWords + checkWords);
    for (int i = 0; i < dataWords; ++i) data[i] = static_cast<int>(random() % field.Size());
    // Any multiple of the generator polynomial is a codeword.
    symbology::GfPoly rest(field, data), generator(field, {1});
    // The generator is the product of all (x - a^i) for i from 1 to `checkWords`, which is why the
    // block below names 1 as its first root. In the PDF417 field, which counts modulo 929, a
    // negative differs from the number itself, so it has to be formed by subtraction.
    for (int i = 1; i <= checkWords; ++i) {
      generator = generator.Multiply({field, {1, field.Subtract(0, field.Exp(i))}});
    }
    // The generator's leading coefficient is 1, so each step cancels the leading term of the rest,
    // until its degree is below `checkWords`.
    while (rest.Degree() >= generator.Degree()) {
      rest.SubtractMultiple(generator, rest.Coefficients().front(),
                            rest.Degree() - generator.Degree());
    }
    // The negative remainder makes the whole block divisible by the generator. The constant term
    // goes last, as the highest coefficient comes first.
    for (int i = 0; i < checkWords; ++i) {
      data[data.size() - 1 - i] = field.Subtract(0, rest.Coefficient(i));
    }
    ExpectCorrectedUpToCapacity({"", field, 1, checkWords, data}, 3);
  }
}

TEST(ReedSolomon, RefusesOverloadedBlocksOrFindsAnotherTrueCodeword) {
  std::mt19937 random(11);
  std::vector<int> erased;
  for (const Block& block : KnownBlocks()) {
    const ReedSolomonDecoder decoder(block.field, block.firstRoot);
    int accepted = 0;
    for (int round = 0; round < 1000; ++round) {
      // One or two errors more than can be corrected: 5 or 6 with 8 check words.
      const auto damaged = Damage(block, block.checkWords / 2 + 1 + round % 2, 0, random, erased);
      const auto result = decoder.Decode(damaged, block.checkWords);
      if (!result) continue;
      ++accepted;
      // What is accepted has to be a codeword itself, so decoding it again changes nothing, and it
      // may differ from the input in no more places than the decoder can correct.
      ASSERT_EQ(decoder.Decode(*result, block.checkWords), *result) << block.name;
      int changed = 0;
      for (size_t i = 0; i < result->size(); ++i) changed += (*result)[i] != damaged[i];
      ASSERT_LE(changed, block.checkWords / 2) << block.name;
    }
    EXPECT_LT(accepted, 100) << block.name;
  }
}

// In turn: no check words, more of them than codewords, a block longer than the 255 nonzero
// elements of the field, values above and below its range, an erasure just behind the last place,
// and more erasures than check words.
TEST(ReedSolomon, RefusesWhatIsNoBlock) {
  const ReedSolomonDecoder decoder(symbology::QrField(), 0);
  const std::vector<int> block(20, 1);
  EXPECT_FALSE(decoder.Decode(block, 0));
  EXPECT_FALSE(decoder.Decode(block, 21));
  EXPECT_FALSE(decoder.Decode(std::vector<int>(256, 0), 10));
  EXPECT_FALSE(decoder.Decode({{1, 2, 256}}, 2));
  EXPECT_FALSE(decoder.Decode({{1, 2, -1}}, 2));
  EXPECT_FALSE(decoder.Decode(block, 10, {{20}}));
  EXPECT_FALSE(decoder.Decode(block, 2, {{1, 2, 3}}));
}

}  // namespace
}  // namespace korvo::scanner
