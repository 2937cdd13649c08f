/*
 * Checks two stream helpers, running each twice to show that a repeated call changes nothing.
 */
#include "extras/stream_parts.h"

#include <gtest/gtest.h>

namespace korvo {
namespace {

using Bytes = std::vector<uint8_t>;

TEST(PeekBytes, StaysWhereItWas) {
  MemoryStream stream(Bytes{1, 2, 3, 4});
  stream.SetPosition(2);
  // Only two bytes are left behind position 2, so the other two of the four asked for come back as
  // zeros.
  for (int i = 0; i < 2; ++i) EXPECT_EQ(PeekBytes(stream, 4), (Bytes{3, 4, 0, 0}));
}

TEST(AlignPosition, AlignsWithZeros) {
  MemoryStream stream;
  stream.Write(Bytes(13, 9));
  for (int i = 0; i < 2; ++i) {
    AlignPosition(stream, 4);
    EXPECT_EQ(stream.Position(), 16);
    EXPECT_EQ(stream.Length(), 16);
  }
}

}  // namespace
}  // namespace korvo
