#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "common/text.h"

namespace korvo {

// A whole number of any size, for the symbologies that pack their text into one number. Small
// integers convert by themselves: value = value * 900 + codeword.
class BigInteger {
 public:
  BigInteger() = default;
  BigInteger(int64_t value);  // NOLINT: implicit, so that expressions read as arithmetic
  // `sign` is -1, 0 or 1; the words stand from the least significant up. Throws ArgumentException
  // for another sign, and for 0 with a magnitude that is not zero.
  BigInteger(int sign, std::vector<uint32_t> words);

  // The number that the digits 0 to 9 of `text` make; everything else in it is skipped.
  static BigInteger ParseDigits(TextView text);

  int Sign() const { return sign_; }
  // Throws OverflowException beyond 32 bits.
  int32_t ToInt32() const;
  std::optional<int32_t> TryToInt32() const;
  // Digits beyond 9 are A to Z. Empty for a radix outside 2 to 36.
  Text ToString(int radix = 10) const;

  static int Compare(const BigInteger& a, const BigInteger& b);  // -1, 0 or 1
  static BigInteger Add(const BigInteger& a, const BigInteger& b);
  static BigInteger Subtract(const BigInteger& a, const BigInteger& b);
  static BigInteger Multiply(const BigInteger& a, const BigInteger& b);
  struct Division;
  // Rounds towards zero, so that the remainder has the sign of `a`. Throws ArgumentException for a
  // zero `b`.
  static Division DivRem(const BigInteger& a, const BigInteger& b);

  friend BigInteger operator+(const BigInteger& a, const BigInteger& b) { return Add(a, b); }
  friend BigInteger operator-(const BigInteger& a, const BigInteger& b) { return Subtract(a, b); }
  friend BigInteger operator*(const BigInteger& a, const BigInteger& b) { return Multiply(a, b); }
  bool operator==(const BigInteger&) const = default;

 private:
  int sign_ = 0;
  std::vector<uint32_t> words_;  // least significant first, the last is not zero
};

struct BigInteger::Division {
  BigInteger quotient, remainder;
};

}  // namespace korvo
