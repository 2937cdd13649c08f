/*
 * Checks the bit containers of the scanner and the conversions between bits, bytes and runs. Run
 * lengths begin with the clear or set state of the first bit and alternate from there.
 */
#include "extras/scanner/bit_arrays.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "common/errors.h"

namespace korvo::scanner {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(BitArray, HoldsBitsAcrossWords) {
  // With 33 bits, the last one lies beyond a word of 32.
  BitArray bits(33);
  bits.Set(32, true);
  bits.Set(1, true);
  EXPECT_TRUE(bits.Get(32));
  EXPECT_THAT(bits.RunLengths(), ElementsAre(1, 1, 30, 1));
  EXPECT_THROW(bits.Get(33), ArgumentOutOfRangeException);
  EXPECT_THROW(bits.Set(-1, true), ArgumentOutOfRangeException);
  EXPECT_THROW(BitArray(-1), ArgumentOutOfRangeException);
  EXPECT_THAT(BitArray().RunLengths(), IsEmpty());
  BitArray full(33, true);
  for (int i = 0; i < 33; ++i) bits.Set(i, true);
  // Bits set one by one must equal those filled at once, whatever the unused rest of the last word
  // holds.
  EXPECT_EQ(bits, full);
}

TEST(BitMatrix, KnowsColumnsFromRows) {
  BitMatrix matrix(3, 2);
  // The column comes first, then the row.
  matrix.Set(2, 1);
  EXPECT_THAT(matrix.ToByteRows(), ElementsAre(ElementsAre(0, 0, 0), ElementsAre(0, 0, 1)));
  EXPECT_THAT(matrix.ToRowArrays(), ElementsAre(ElementsAre(3), ElementsAre(2, 1)));
  EXPECT_THROW(matrix.Get(0, 2), IndexOutOfRangeException);
  EXPECT_FALSE(BitMatrix(3, 4) == BitMatrix(4, 3));
}

TEST(BitPacker, PacksTheMostSignificantBitFirst) {
  const std::vector<uint8_t> bits = {1, 0, 1, 1, 0};
  // The last group is filled with zeros on the right: 10 becomes 100, which is 4.
  EXPECT_THAT(BitPacker::ToInts(bits, 3), ElementsAre(5, 4));
  EXPECT_THAT(BitPacker::ToBytes(bits, 8), ElementsAre(0xB0));
  EXPECT_THAT(BitPacker::ToBits(5, 4), ElementsAre(0, 1, 0, 1));
  EXPECT_THAT(ByteCursor::ToBits({{0xA5}}), ElementsAre(1, 0, 1, 0, 0, 1, 0, 1));
}

TEST(ByteCursor, TakesWhatIsLeft) {
  ByteCursor cursor;
  // Just the first four of the five bits are appended.
  cursor.Append({{1, 0, 1, 1, 1}}, 4);
  // With true the bits are only looked at, so the next call starts with them again.
  EXPECT_THAT(cursor.Take(10, true), ElementsAre(1, 0, 1, 1));
  EXPECT_THAT(cursor.Take(3), ElementsAre(1, 0, 1));
  EXPECT_THAT(cursor.Take(3), ElementsAre(1));
  EXPECT_THAT(cursor.Take(3), IsEmpty());
}

}  // namespace
}  // namespace korvo::scanner
