/*
 * Compares BigInteger with the compiler's 128-bit integers on random operands, then checks digits,
 * bases and limits on fixed values. FromWide carries each expected result over, so a failure can
 * also come from the constructor that takes sign and words.
 */
#include "common/big_integer.h"

#include <gtest/gtest.h>

#include <random>

#include "common/errors.h"

namespace korvo {
namespace {

using Wide = __int128;

// Zero gives no words and the sign 1. The lowest Wide has no positive counterpart and must not be
// passed; the operands here stay below 2^126, so their sums stay clear of it.
BigInteger FromWide(Wide value) {
  const bool negative = value < 0;
  auto magnitude = static_cast<unsigned __int128>(negative ? -value : value);
  std::vector<uint32_t> words;
  for (; magnitude != 0; magnitude >>= 32) words.push_back(static_cast<uint32_t>(magnitude));
  return {negative ? -1 : 1, words};
}

TEST(BigInteger, AgreesWithTheCompilersWideIntegers) {
  std::mt19937_64 random(1);
  // Words of all ones and all zeros are where carries and quotient digits go wrong.
  const auto next = [&](int bits) {
    Wide value = 0;
    for (int i = 0; i < 4; ++i) {
      // About a quarter of the words are zeros, a quarter ones and the rest random.
      const uint32_t word = random() % 4 == 0 ? 0 : random() % 3 == 0 ? ~0u : random();
      value = value << 32 | word;
    }
    // Shifting as unsigned fills with zeros from the left, so exactly the top `bits` bits remain
    // as a value that is not negative.
    value = static_cast<Wide>(static_cast<unsigned __int128>(value) >> (128 - bits));
    return random() % 2 == 0 ? value : -value;
  };
  for (int i = 0; i < 20000; ++i) {
    const Wide a = next(1 + random() % 126), b = next(1 + random() % 126);
    const BigInteger bigA = FromWide(a), bigB = FromWide(b);
    ASSERT_EQ(bigA + bigB, FromWide(a + b));
    ASSERT_EQ(bigA - bigB, FromWide(a - b));
    ASSERT_EQ(BigInteger::Compare(bigA, bigB), a < b ? -1 : a > b ? 1 : 0);
    // Cut to 64 bits, because the product of two full operands would not fit into a Wide.
    const Wide c = static_cast<int64_t>(a), d = static_cast<int64_t>(b);
    ASSERT_EQ(FromWide(c) * FromWide(d), FromWide(c * d));
    if (b == 0) continue;
    const auto [quotient, remainder] = BigInteger::DivRem(bigA, bigB);
    // The quotient is cut towards zero and the remainder takes the sign of the dividend: -7 by 2
    // gives -3 and -1.
    ASSERT_EQ(quotient, FromWide(a / b)) << i;
    ASSERT_EQ(remainder, FromWide(a % b)) << i;
  }
  EXPECT_THROW(BigInteger::DivRem(1, 0), ArgumentException);
}

TEST(BigInteger, WritesAndParsesDigits) {
  // 2^102 - 1
  const BigInteger value = BigInteger::ParseDigits(u"-50706 02400x91291 76059 868128215.03");
  // The minus is skipped like the blanks, the x and the point, so the value is positive.
  EXPECT_EQ(value.ToString(), u"5070602400912917605986812821503");
  EXPECT_EQ(value.ToString(2), Text(102, u'1'));
  // 102 bits are 25 full hexadecimal digits and two bits more, hence the leading 3.
  EXPECT_EQ((BigInteger(0) - value).ToString(16), u"-3FFFFFFFFFFFFFFFFFFFFFFFFF");
  EXPECT_EQ(BigInteger(int64_t{1} << 32).ToString(16), u"100000000");
  EXPECT_EQ(BigInteger(35).ToString(36), u"Z");
  EXPECT_EQ(BigInteger(0).ToString(), u"0");
  // Bases end at 36, where the letters run out; beyond, the text is empty.
  EXPECT_EQ(value.ToString(37), u"");
  EXPECT_EQ(BigInteger::ParseDigits(u""), BigInteger());
}

TEST(BigInteger, KnowsWhatFitsInto32Bits) {
  EXPECT_EQ(BigInteger(INT32_MIN).ToInt32(), INT32_MIN);
  EXPECT_EQ(BigInteger(INT32_MAX).ToInt32(), INT32_MAX);
  EXPECT_THROW(BigInteger(int64_t{INT32_MAX} + 1).ToInt32(), OverflowException);
  EXPECT_FALSE(BigInteger(INT64_MIN).TryToInt32());
  EXPECT_EQ(BigInteger(INT64_MIN).ToString(), u"-9223372036854775808");
  EXPECT_EQ(BigInteger(1, {0, 0}), BigInteger());
  // Sign 0 goes only with a magnitude of zero.
  EXPECT_THROW(BigInteger(0, {1}), ArgumentException);
  EXPECT_THROW(BigInteger(2, {1}), ArgumentException);
}

}  // namespace
}  // namespace korvo
