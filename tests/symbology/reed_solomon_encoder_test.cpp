/*
 * Checks the check codewords of the encoder over the fields of four symbologies. First its
 * generator polynomials are compared with published ones, then random data is encoded and the
 * result is evaluated at the roots of the generator, where it must be zero.
 */
#include "symbology/reed_solomon_encoder.h"

#include <gtest/gtest.h>

#include <random>

namespace korvo::symbology {
namespace {

TEST(ReedSolomonEncoder, MakesTheStandardsGenerators) {
  // ISO/IEC 18004, annex A; ISO/IEC 16022, annex E; ISO/IEC 15438, annex F.
  std::vector<int> powers;
  // The coefficients start with the highest power, and their logarithms are compared here, so the
  // leading 1 shows as 0.
  for (const int c : ReedSolomonEncoder(QrField(), 0).Generator(7)) {
    powers.push_back(QrField().Log(c));
  }
  EXPECT_EQ(powers, (std::vector<int>{0, 87, 229, 146, 149, 238, 102, 21}));
  EXPECT_EQ(ReedSolomonEncoder(DataMatrixField(), 1).Generator(5),
            (std::vector<int>{1, 62, 111, 15, 48, 228}));
  // With the roots 3 and 9 the polynomial is x² - 12x + 27, and -12 modulo 929 is 917.
  EXPECT_EQ(ReedSolomonEncoder(Pdf417Field(), 1).Generator(2), (std::vector<int>{1, 917, 27}));
}

TEST(ReedSolomonEncoder, CodewordsVanishAtEveryRoot) {
  // The fixed seed gives the same data in each run, so a failure can be repeated.
  std::mt19937 random(1);
  const struct {
    const GaloisField& field;
    int firstRoot, data, check;
  } cases[] = {{QrField(), 0, 118, 30},
               {DataMatrixField(), 1, 156, 62},
               {AztecField(4), 1, 2, 5},
               {AztecField(12), 1, 1000, 600},
               {Pdf417Field(), 1, 400, 512}};
  for (const auto& c : cases) {
    std::vector<uint16_t> data(c.data), check(c.check);
    for (uint16_t& codeword : data) {
      // About a third of the codewords are zero, because zero has no logarithm and needs a path of
      // its own in field arithmetic.
      codeword = static_cast<uint16_t>(random() % 3 == 0 ? 0 : random() % c.field.Size());
    }
    // The size of check tells Encode how many codewords to make.
    ReedSolomonEncoder(c.field, c.firstRoot).Encode(data, check);
    std::vector<int> all(data.begin(), data.end());
    all.insert(all.end(), check.begin(), check.end());
    for (int i = 0; i < c.check; ++i) {
      ASSERT_EQ(Evaluate(c.field, all, c.field.Exp(c.firstRoot + i)), 0)
          << c.field.Size() << " root " << i;
    }
  }
}

}  // namespace
}  // namespace korvo::symbology
