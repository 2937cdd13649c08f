/*
 * Tests the arithmetic that error correction rests on, first in the fields themselves, then in
 * polynomials over the prime field of 929 elements. Known products pin down the field polynomials;
 * the laws are then tried on every nonzero element.
 */
#include "symbology/galois_field.h"

#include <gtest/gtest.h>

#include "common/errors.h"

namespace korvo::symbology {
namespace {

TEST(GaloisField, EveryFieldIsAField) {
  EXPECT_EQ(QrField().Exp(8), 29);
  EXPECT_EQ(QrField().Multiply(2, 128), 29);
  EXPECT_EQ(DataMatrixField().Exp(8), 45);
  EXPECT_EQ(Pdf417Field().Add(900, 100), 71);
  EXPECT_EQ(Pdf417Field().Subtract(5, 10), 924);
  EXPECT_THROW(AztecField(7), ArgumentOutOfRangeException);
  // A braced list needs one pointer type, hence the cast.
  for (const GaloisField* field :
       {&QrField(), &AztecField(4), &AztecField(6), &AztecField(8), &AztecField(10),
        &AztecField(12), static_cast<const GaloisField*>(&Pdf417Field())}) {
    const int size = field->Size();
    // Zero has neither logarithm nor inverse, so the loop starts at 1.
    for (int a = 1; a < size; ++a) {
      ASSERT_EQ(field->Exp(field->Log(a)), a) << size;  // so the generator reaches all
      ASSERT_EQ(field->Multiply(a, field->Inverse(a)), 1) << size;
      ASSERT_EQ(field->Subtract(field->Add(a, size - 1), size - 1), a) << size;
      // b is never zero, but c can be: with size 16 and a = 11, b is 5 and c is 80 % 16 = 0.
      const int b = size - a, c = (a * 7 + 3) % size;
      ASSERT_EQ(field->Multiply(a, field->Add(b, c)),
                field->Add(field->Multiply(a, b), field->Multiply(a, c)))
          << size;
    }
  }
}

TEST(GfPoly, MultipliesAndDividesBack) {
  const GaloisField& field = Pdf417Field();
  // Coefficients run from the highest power down and leading zeros do not count: a is 3x + 1, b is
  // 5x² - 1, as 928 is -1 modulo 929.
  const GfPoly a(field, {0, 0, 3, 1}), b(field, {5, 0, 928});
  EXPECT_EQ(a.Degree(), 1);
  EXPECT_EQ(a.EvaluateAt(10), 31);
  GfPoly product = a.Multiply(b);
  EXPECT_EQ(product.Coefficients(), (std::vector<int>{15, 5, 926, 928}));
  // One step of long division: 3x times b goes first, leaving 5x² - 1, which is b itself.
  product.SubtractMultiple(b, 3, 1);
  product.SubtractMultiple(b, 1, 0);
  EXPECT_TRUE(product.IsZero());
  EXPECT_TRUE(b.Add(b.Negate()).IsZero());
  EXPECT_EQ(a.Add(b).Coefficients(), (std::vector<int>{5, 3, 0}));
  EXPECT_EQ(GfPoly::Monomial(field, 2, 4).MultiplyScalar(2).Coefficients(),
            (std::vector<int>{8, 0, 0}));
}

}  // namespace
}  // namespace korvo::symbology
