/*
 * Checks reading of raw bytes from a stream and of numbers in either byte order from a buffer.
 */
#include "common/stream_bytes.h"

#include <gtest/gtest.h>

#include <cmath>

#include "common/binary_reader.h"

namespace korvo {
namespace {

using Bytes = std::vector<uint8_t>;

TEST(StreamBytes, ReadsWhatThereIs) {
  MemoryStream stream(Bytes{1, 2, 3, 4});
  stream.SetPosition(2);
  EXPECT_EQ(StreamBytes::ReadBytes(stream, 512), (Bytes{3, 4}));
  // ReadAll starts from the beginning, although the read before left the position at the end.
  EXPECT_EQ(StreamBytes::ReadAll(stream), (Bytes{1, 2, 3, 4}));
}

TEST(BinaryReaderHelper, ReadsBothByteOrdersAndNothingBehindTheEnd) {
  const Bytes bytes = {1, 2, 3, 0xFF};
  BinaryReaderHelper reader(bytes);
  // 0x010203 is 66051. One byte then remains, too few for the next read.
  EXPECT_EQ(reader.ReadUInt24BigEndian(), 66051);
  EXPECT_THROW(reader.ReadUInt16(), IOException);
  reader.SetPosition(2);
  // Low byte first, 3 and 0xFF make 0xFF03, which is -253 when signed.
  EXPECT_EQ(reader.ReadInt16(), -253);
  reader.SetPosition(0);
  reader.SetByteOrder(ByteOrder::BigEndian);
  EXPECT_EQ(reader.ReadUInt32(), 0x010203FFu);
  EXPECT_THROW(reader.SetPosition(5), IOException);
  EXPECT_THROW(reader.ReadBytes(-1), IOException);
}

}  // namespace
}  // namespace korvo
