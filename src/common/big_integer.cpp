/*
 * Does arithmetic on whole numbers kept as a sign and a magnitude in base 2^32. The helpers work
 * on bare magnitudes and know no signs; the members choose the sign and hand the resulting words
 * to the constructor that takes both. That constructor trims zero words off the top and gives an
 * empty magnitude the sign 0, so helpers may return words with zeros on top. Comparison and the
 * choice of the division method count words, and so depend on the trimmed form.
 */
#include "common/big_integer.h"

#include <algorithm>
#include <bit>
#include <limits>

#include "common/errors.h"

namespace korvo {
namespace {

using Words = std::vector<uint32_t>;

void Trim(Words& words) {
  while (!words.empty() && words.back() == 0) words.pop_back();
}

// Needs both trimmed: only then is the one with more words the greater.
int CompareWords(const Words& a, const Words& b) {
  if (a.size() != b.size()) return a.size() < b.size() ? -1 : 1;
  for (size_t i = a.size(); i-- > 0;) {
    if (a[i] != b[i]) return a[i] < b[i] ? -1 : 1;
  }
  return 0;
}

Words AddWords(const Words& a, const Words& b) {
  if (a.size() < b.size()) return AddWords(b, a);
  Words sum(a.size() + 1);
  uint64_t carry = 0;
  for (size_t i = 0; i < a.size(); ++i) {
    carry += static_cast<uint64_t>(a[i]) + (i < b.size() ? b[i] : 0);
    sum[i] = static_cast<uint32_t>(carry);
    carry >>= 32;
  }
  sum.back() = static_cast<uint32_t>(carry);
  return sum;
}

// a >= b
Words SubtractWords(const Words& a, const Words& b) {
  Words difference(a.size());
  int64_t borrow = 0;
  for (size_t i = 0; i < a.size(); ++i) {
    // borrow is 0 or -1 between words. For 0 - 1 the low word becomes 0xFFFFFFFF, and the shift
    // keeps the sign, which leaves -1 for the next word.
    borrow += static_cast<int64_t>(a[i]) - (i < b.size() ? b[i] : 0);
    difference[i] = static_cast<uint32_t>(borrow);
    borrow >>= 32;
  }
  return difference;
}

// Divides in place and returns the remainder.
uint32_t DivideInPlace(Words& words, uint32_t divisor) {
  uint64_t remainder = 0;
  for (size_t i = words.size(); i-- > 0;) {
    // remainder is below divisor, which keeps each quotient digit within one word. 2^32 + 5 by 10:
    // the top word gives 0 and leaves 1, the lower one gives 429496730 and leaves 1.
    const uint64_t dividend = remainder << 32 | words[i];
    words[i] = static_cast<uint32_t>(dividend / divisor);
    remainder = dividend % divisor;
  }
  Trim(words);
  return static_cast<uint32_t>(remainder);
}

// By less than one word, into `size` words.
Words ShiftLeftWords(const Words& words, int bits, size_t size) {
  Words shifted(size);
  uint64_t carry = 0;
  for (size_t i = 0; i < size; ++i) {
    carry |= static_cast<uint64_t>(i < words.size() ? words[i] : 0) << bits;
    shifted[i] = static_cast<uint32_t>(carry);
    carry >>= 32;
  }
  return shifted;
}

void ShiftRightWords(Words& words, int bits) {
  for (size_t i = 0; i < words.size(); ++i) {
    // The word above must still be unshifted, so the loop runs from the least significant word up.
    const uint64_t above = i + 1 < words.size() ? words[i + 1] : 0;
    words[i] = static_cast<uint32_t>((above << 32 | words[i]) >> bits);
  }
}

// Subtracts factor * v from the words of u at `offset`; true when that went below zero.
bool SubtractProduct(Words& u, size_t offset, const Words& v, uint64_t factor) {
  uint64_t carry = 0;
  int64_t borrow = 0;
  for (size_t i = 0; i <= v.size(); ++i) {
    // factor must fit into 32 bits, so that product and carry together stay below 2^64. The pass
    // beyond the end of v takes the last carry from u.
    carry += i < v.size() ? factor * v[i] : 0;
    borrow += static_cast<int64_t>(u[offset + i]) - static_cast<uint32_t>(carry);
    u[offset + i] = static_cast<uint32_t>(borrow);
    carry >>= 32;
    borrow >>= 32;
  }
  return borrow < 0;
}

// Undoes one subtraction of v too many. The carry out of the top word is dropped, as it cancels
// the borrow that SubtractProduct reported.
void AddBack(Words& u, size_t offset, const Words& v) {
  uint64_t carry = 0;
  for (size_t i = 0; i <= v.size(); ++i) {
    carry += static_cast<uint64_t>(u[offset + i]) + (i < v.size() ? v[i] : 0);
    u[offset + i] = static_cast<uint32_t>(carry);
    carry >>= 32;
  }
}

// Long division (Knuth, The Art of Computer Programming, volume 2, algorithm D) by at least two
// words. `a` becomes the remainder.
Words DivModWords(Words& a, const Words& b) {
  if (a.size() < b.size()) return {};
  const size_t m = b.size();
  // With the top bit of the divisor set, a digit guessed from the top words is at most 2 too
  // large. Shifting both numbers leaves the quotient as it is; the remainder is shifted back at
  // the end.
  const int shift = std::countl_zero(b.back());
  Words u = ShiftLeftWords(a, shift, a.size() + 1);
  const Words v = ShiftLeftWords(b, shift, m);
  Words quotient(a.size() - m + 1);
  for (size_t j = quotient.size(); j-- > 0;) {
    const uint64_t top = static_cast<uint64_t>(u[j + m]) << 32 | u[j + m - 1];
    uint64_t digit = top / v[m - 1], rest = top % v[m - 1];
    while (digit >> 32 != 0 || digit * v[m - 2] > (rest << 32 | u[j + m - 2])) {
      --digit;
      rest += v[m - 1];
      // From here on the guess is small enough, and rest << 32 would lose bits.
      if (rest >> 32 != 0) break;
    }
    // The guess can still be one too large; then u went below zero and gets one v back.
    if (SubtractProduct(u, j, v, digit)) {
      --digit;
      AddBack(u, j, v);
    }
    quotient[j] = static_cast<uint32_t>(digit);
  }
  ShiftRightWords(u, shift);
  a = std::move(u);
  return quotient;
}

}  // namespace

BigInteger::BigInteger(int64_t value) : sign_(value > 0 ? 1 : value < 0 ? -1 : 0) {
  // Negated as unsigned, because -2^63 has no positive counterpart in int64_t.
  const uint64_t magnitude =
      value < 0 ? uint64_t{0} - static_cast<uint64_t>(value) : static_cast<uint64_t>(value);
  words_ = {static_cast<uint32_t>(magnitude), static_cast<uint32_t>(magnitude >> 32)};
  Trim(words_);
}

BigInteger::BigInteger(int sign, std::vector<uint32_t> words) : words_(std::move(words)) {
  if (sign < -1 || sign > 1) {
    throw ArgumentException("A sign is -1, 0 or 1, not " + std::to_string(sign) + ".");
  }
  // Comes before the look at the sign, so that zero words with any valid sign end as the one form
  // of zero. operator== compares the fields and relies on it.
  Trim(words_);
  if (words_.empty()) return;
  if (sign == 0) throw ArgumentException("Only zero has the sign 0.");
  sign_ = sign;
}

BigInteger BigInteger::ParseDigits(TextView text) {
  Words words;
  for (const char16_t c : text) {
    if (c < u'0' || c > u'9') continue;
    uint64_t carry = c - u'0';
    // Multiplies the number so far by 10 and adds the digit in one pass. Leading zeros add no
    // word, because their carry is 0.
    for (uint32_t& word : words) {
      carry += static_cast<uint64_t>(word) * 10;
      word = static_cast<uint32_t>(carry);
      carry >>= 32;
    }
    if (carry != 0) words.push_back(static_cast<uint32_t>(carry));
  }
  return {1, std::move(words)};
}

std::optional<int32_t> BigInteger::TryToInt32() const {
  if (words_.size() > 1) return std::nullopt;
  const int64_t value = words_.empty() ? 0 : sign_ * static_cast<int64_t>(words_[0]);
  if (value != static_cast<int32_t>(value)) return std::nullopt;
  return static_cast<int32_t>(value);
}

int32_t BigInteger::ToInt32() const {
  if (const auto value = TryToInt32()) return *value;
  throw OverflowException(ToUtf8(ToString()) + " does not fit into 32 bits.");
}

Text BigInteger::ToString(int radix) const {
  if (radix < 2 || radix > 36) return {};
  if (sign_ == 0) return u"0";

  // As many digits at a time as one word holds.
  uint64_t chunk = radix;
  int chunkDigits = 1;
  // Radix 10 ends at 10^9 with 9 digits, since 10^10 is beyond one word.
  while (chunk * radix <= std::numeric_limits<uint32_t>::max()) {
    chunk *= radix;
    ++chunkDigits;
  }
  Text text;
  Words rest = words_;
  while (!rest.empty()) {
    uint32_t value = DivideInPlace(rest, static_cast<uint32_t>(chunk));
    // Lower chunks give all their digits, zeros included: 1000000005 leaves the value 5 and a rest
    // of 1, so eight zeros follow the 5. The topmost chunk stops after its highest digit.
    for (int i = 0; i < chunkDigits && (!rest.empty() || value != 0); ++i) {
      text += u"0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ"[value % radix];
      value /= radix;
    }
  }
  if (sign_ < 0) text += u'-';
  std::ranges::reverse(text);
  return text;
}

int BigInteger::Compare(const BigInteger& a, const BigInteger& b) {
  if (a.sign_ != b.sign_) return a.sign_ < b.sign_ ? -1 : 1;
  return a.sign_ * CompareWords(a.words_, b.words_);
}

BigInteger BigInteger::Add(const BigInteger& a, const BigInteger& b) {
  if (a.sign_ == 0) return b;
  if (b.sign_ == 0) return a;
  if (a.sign_ == b.sign_) return {a.sign_, AddWords(a.words_, b.words_)};
  // The signs differ, so the lesser magnitude is taken from the greater, which also gives the
  // sign. Equal magnitudes, as in 5 + -5, leave zero words that the constructor trims.
  if (CompareWords(a.words_, b.words_) < 0) return {b.sign_, SubtractWords(b.words_, a.words_)};
  return {a.sign_, SubtractWords(a.words_, b.words_)};
}

BigInteger BigInteger::Subtract(const BigInteger& a, const BigInteger& b) {
  return Add(a, {-b.sign_, b.words_});
}

BigInteger BigInteger::Multiply(const BigInteger& a, const BigInteger& b) {
  Words product(a.words_.size() + b.words_.size());
  for (size_t i = 0; i < a.words_.size(); ++i) {
    uint64_t carry = 0;
    for (size_t j = 0; j < b.words_.size(); ++j) {
      // At most (2^32 - 1)^2 + 2 * (2^32 - 1) = 2^64 - 1, which just fits.
      carry += static_cast<uint64_t>(a.words_[i]) * b.words_[j] + product[i + j];
      product[i + j] = static_cast<uint32_t>(carry);
      carry >>= 32;
    }
    product[i + b.words_.size()] = static_cast<uint32_t>(carry);
  }
  return {a.sign_ * b.sign_, std::move(product)};
}

BigInteger::Division BigInteger::DivRem(const BigInteger& a, const BigInteger& b) {
  if (b.sign_ == 0) throw ArgumentException("Nothing can be divided by zero.");
  Words remainder = a.words_, quotient;
  // DivModWords reads the two top words of the divisor, so a single word goes the short way.
  if (b.words_.size() == 1) {
    quotient = std::move(remainder);
    remainder = {DivideInPlace(quotient, b.words_[0])};
  } else {
    quotient = DivModWords(remainder, b.words_);
  }
  const int sign = a.sign_ * b.sign_;
  return {{sign, std::move(quotient)}, {a.sign_, std::move(remainder)}};
}

}  // namespace korvo
