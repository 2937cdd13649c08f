/*
 * Checks that memory and file streams agree on the rules for length, position and access, and on
 * the exceptions for breaking them. The file tests work on a real temporary file and on the
 * running program itself.
 */
#include "common/stream.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "common/errors.h"

namespace korvo {
namespace {

TEST(Stream, FixedMemoryTakesWritesUpToItsSizeOnly) {
  MemoryStream stream({1, 2, 3, 4, 5});
  for (int i = 0; i < 5; ++i) stream.WriteByte(9);
  EXPECT_THROW(stream.WriteByte(9), NotSupportedException);
  // Shortening pulls the position back from 5 to 3 but keeps the room for five bytes, so two more
  // writes fit and the third fails.
  stream.SetLength(3);
  EXPECT_EQ(stream.Position(), 3);
  stream.WriteByte(7);
  stream.WriteByte(7);
  EXPECT_THROW(stream.WriteByte(7), NotSupportedException);
  EXPECT_THROW(stream.SetLength(6), NotSupportedException);
  EXPECT_THROW(stream.Seek(-1, SeekOrigin::Begin), ArgumentOutOfRangeException);
  stream.Close();
  EXPECT_THROW(stream.Length(), ObjectDisposedException);
}

TEST(Stream, FilesAreCreatedButNeverCutByOpening) {
  const auto path = std::filesystem::temp_directory_path() / "korvo_stream_test.bin";
  // A file left behind by an earlier run would spoil the length of 0 expected below.
  std::filesystem::remove(path);
  {
    FileStream file(path);
    EXPECT_EQ(file.Length(), 0);
    const uint8_t bytes[] = {1, 2, 3};
    file.Write(bytes);
  }
  FileStream file(path);
  EXPECT_EQ(file.Length(), 3);
  MemoryStream copy;
  file.CopyTo(copy);
  EXPECT_EQ(copy.Length(), 3);
  // One before the end of three bytes is position 2, so one byte can be read before -1 reports the
  // end.
  EXPECT_EQ(copy.Seek(-1, SeekOrigin::End), 2);
  EXPECT_EQ(copy.ReadByte(), 3);
  EXPECT_EQ(copy.ReadByte(), -1);
  FileStream reader(path, FileAccess::Read);
  EXPECT_EQ(reader.ReadByte(), 1);
  EXPECT_THROW(reader.WriteByte(1), NotSupportedException);
  std::filesystem::remove(path);
  // Opening for reading must fail on a missing file and must not create it.
  EXPECT_THROW(FileStream(path, FileAccess::Read), IOException);
  EXPECT_FALSE(std::filesystem::exists(path));
}

TEST(Stream, OpensFilesThatMayOnlyBeRead) {
  // Nobody may write to a program that runs, not even root.
  const std::string program = "/proc/self/exe";
  EXPECT_THROW(FileStream(program, FileAccess::ReadWrite), IOException);
  // This mode falls back to reading where writing is refused, and CanWrite tells which of the two
  // was obtained.
  FileStream file(program, FileAccess::ReadWriteWhereAllowed);
  // An ELF program starts with the byte 0x7F.
  EXPECT_EQ(file.ReadByte(), 0x7F);
  EXPECT_FALSE(file.CanWrite());
  EXPECT_THROW(file.WriteByte(0), NotSupportedException);
  EXPECT_THROW(file.SetLength(0), NotSupportedException);
}

TEST(Stream, CopyingIntoItselfEnds) {
  MemoryStream stream;
  const uint8_t bytes[] = {1, 2, 3};
  stream.Write(bytes);
  stream.SetPosition(0);
  // Bytes 1 and 2 are written over position 2 onwards, which leaves the position at the new end,
  // 4, so the next read finds nothing.
  stream.CopyTo(stream, 2);
  EXPECT_EQ(stream.Length(), 4);  // the second piece starts where the first one was written
}

}  // namespace
}  // namespace korvo
