/*
 * Checks that a bit stream reads runs of bits across byte borders and refuses to read more than is
 * left.
 */
#include "scanner/coding/bits.h"

#include <gtest/gtest.h>

namespace korvo::scanner {
namespace {

TEST(BitStream, ReadsAcrossBytesUpToTheLastOne) {
  BitStream stream({0xAB, 0xCD, 0xEF, 0x12, 0x34, 0});
  EXPECT_EQ(stream.ReadBits(4), 0xAu);
  EXPECT_EQ(stream.ReadBits(32), 0xBCDEF123u);
  EXPECT_EQ(stream.Position(), 4);
  EXPECT_EQ(stream.BitOffset(), 4);
  EXPECT_EQ(stream.TrimmedLength(), 12);
  // Of 48 bits 36 are read, so 13 are one too many; the refusal must not move the place, or the
  // next read would fail.
  EXPECT_THROW(stream.ReadBits(13), UnreadableException);
  EXPECT_EQ(stream.ReadBits(12), 0x400u);
}

}  // namespace
}  // namespace korvo::scanner
