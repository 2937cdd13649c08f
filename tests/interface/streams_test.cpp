/*
 * Checks streams over bytes and files: where reading leaves the position, what is refused with
 * which message, and how saving treats a file that is already there. Contents are compared through
 * Bytes, which copies the returned record into a string. The tests with files work in the
 * temporary folder and remove what they made when they reach their end.
 */
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <string>

#include "tests/interface/caller.h"

namespace korvo {
namespace {

const uint8_t kTen[] = {'0', '1', '2', '3', '4', '5', '6', '7', '8', '9'};

std::string Bytes(const IntPtrArray& array) {
  // Tells a missing array from an empty one, which has an address and the count 0.
  if (array.data[0] == 0) return "nothing";
  return std::string(reinterpret_cast<const char*>(array.data[0]), array.count);
}

TEST(Streams, GiveTheirWholeContentWhereverTheyStand) {
  Error error;
  const KorvoHandle stream = Stream_CreateByBytes(kTen, 10, error);
  // Two before the end is position 8, yet both calls below give all ten bytes. Save leaves the
  // stream at its end and ToArray at its start.
  Stream_Seek(stream, -2, 2, error);
  EXPECT_EQ(Bytes(Stream_Save(stream, error)), "0123456789");
  EXPECT_EQ(Stream_get_Position(stream, error), 10);
  EXPECT_EQ(Bytes(Stream_ToArray(stream, error)), "0123456789");
  EXPECT_EQ(Stream_get_Position(stream, error), 0);

  const KorvoHandle empty = Stream_CreateByBytes(kTen, 0, error);
  EXPECT_EQ(Bytes(Stream_Save(empty, error)), "nothing");
  EXPECT_EQ(Bytes(Stream_ToArray(empty, error)), "");
  EXPECT_EQ(Stream_ReadByte(empty, error), -1);
  EXPECT_EQ(error.Text(), "none");
  // A stream made from given bytes has a fixed size, so even the first byte finds no room.
  Stream_WriteByte(empty, 1, error);
  EXPECT_EQ(error.Text(), "NotSupported_MemStreamNotExpandable");
}

TEST(Streams, RefuseWhatTheyCannotDo) {
  Error error;
  // Null is refused here even with length 0, while Korvo_CreateStream below accepts that pair.
  EXPECT_EQ(Stream_CreateByBytes(nullptr, 0, error), 0U);
  EXPECT_EQ(error.Text(), "ArgumentNull_Generic Arg_ParamName_Name, source");
  EXPECT_EQ(Stream_CreateByBytes(kTen, -1, error), 0U);
  EXPECT_EQ(error.Text(), "Arg_OverflowException");
  EXPECT_EQ(Korvo_CreateStream(nullptr, 1), 0U);
  EXPECT_NE(Korvo_CreateStream(nullptr, 0), 0U);

  const KorvoHandle stream = Stream_Create(error);
  EXPECT_FALSE(Stream_get_CanTimeout(stream, error));
  Stream_get_ReadTimeout(stream, error);
  EXPECT_EQ(error.Text(), "InvalidOperation_TimeoutsNotSupported");
  Stream_CopyToDB(stream, stream, 0, error);
  EXPECT_EQ(error.Text(), "The buffer size 0 is below 1.");
  // One more than the largest 32-bit signed number.
  Stream_SetLength(stream, 2147483648, error);
  EXPECT_NE(error.Text(), "none");
  EXPECT_EQ(Stream_EndRead(stream, stream, error), 0);
  EXPECT_NE(error.Text(), "none");

  Stream_Close(stream, error);
  // Closing twice is no error, and a closed stream still answers whether it can be read; only
  // using its content fails.
  Stream_Dispose(stream, error);
  EXPECT_FALSE(Stream_get_CanRead(stream, error));
  EXPECT_EQ(error.Text(), "none");
  Stream_Save(stream, error);
  EXPECT_EQ(error.Text(), "ObjectDisposed_StreamClosed");

  const KorvoHandle null = Stream_Null(0, error);
  // The null stream ignores closing and swallows what is written, so its length stays 0.
  Stream_Close(null, error);
  Stream_WriteByte(null, 1, error);
  EXPECT_EQ(Stream_get_Length(null, error), 0);
  EXPECT_EQ(error.Text(), "none");
}

TEST(Streams, SaveIntoAFileAndCutItToTheirLength) {
  const std::string path = std::filesystem::temp_directory_path() / "korvo_save_test.bin";
  // Longer than the ten bytes saved over it, so a file that is not shortened would show a rest of
  // this text.
  std::ofstream(path) << "something much longer";
  Error error;
  const KorvoHandle stream = Stream_CreateByBytes(kTen, 10, error);
  Stream_set_Position(stream, 10, error);
  Stream_SaveToFile(stream, path.c_str(), error);

  const KorvoHandle file = Stream_CreateByFile(path.c_str(), error);
  EXPECT_EQ(Bytes(Stream_ToArray(file, error)), "0123456789");
  // The source must not be emptied before it has been read, as both are the same file.
  Stream_SaveToFile(file, path.c_str(), error);  // into itself
  EXPECT_EQ(Bytes(Stream_ToArray(file, error)), "0123456789");

  const KorvoHandle copy = Stream_Create(error);
  // The copy is finished when the call returns, so the length can be checked without waiting.
  const KorvoHandle task = Stream_CopyToAsyncD(file, copy, error);
  EXPECT_TRUE(Korvo_GetBoolValue(task, "IsCompleted", ""));
  EXPECT_EQ(Stream_get_Length(copy, error), 10);
  EXPECT_EQ(error.Text(), "none");
  EXPECT_EQ(Stream_CopyToAsyncD(file, 0, error), 0U);
  EXPECT_NE(error.Text(), "none");
  Stream_SaveToFile(stream, "/no/such/folder/file", error);
  EXPECT_NE(error.Text(), "none");
  std::filesystem::remove(path);
}

// A limit on the size of files fails as a full disk does.
TEST(Streams, LeaveTheOldFileWhereTheNewOneFindsNoRoom) {
  const std::filesystem::path folder = std::filesystem::temp_directory_path() / "korvo_full_disk";
  std::filesystem::create_directory(folder);
  const std::string path = folder / "old.bin";
  std::ofstream(path) << "old";
  const std::vector<uint8_t> bytes(20'000, 'x');
  Error error;
  const KorvoHandle stream = Stream_CreateByBytes(bytes.data(), 20'000, error);

  rlimit unlimited;
  getrlimit(RLIMIT_FSIZE, &unlimited);
  // Only the soft limit is lowered. The hard one stays, because an ordinary process could not
  // raise it again.
  const rlimit limited{10'000, unlimited.rlim_max};
  // By default this signal ends the process; ignored, it lets the write fail with an error that
  // the library can report.
  std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &limited);
  Stream_SaveToFile(stream, path.c_str(), error);
  // The limit holds for the whole process and is lifted before anything else is written.
  setrlimit(RLIMIT_FSIZE, &unlimited);
  EXPECT_NE(error.Text(), "none");
  EXPECT_EQ(Bytes(Stream_Save(Stream_CreateByFile(path.c_str(), error), error)), "old");

  // A null stream must be noticed before the target is created.
  Stream_SaveToFile(0, (folder / "nothing").c_str(), error);
  EXPECT_EQ(error.Text(), "Arg_NullReferenceException");
  EXPECT_FALSE(std::filesystem::exists(folder / "nothing"));
  std::filesystem::remove_all(folder);
}

TEST(Streams, TakeFileNamesByteForByte) {
  const std::filesystem::path folder = std::filesystem::temp_directory_path() / "korvo_names";
  std::filesystem::create_directory(folder);
  Error error;
  // Neither byte alone is valid UTF-8. A conversion that replaced both with the same character
  // would make the two names one.
  const std::string names[] = {folder / "\xE4.png", folder / "\xF6.png"};
  for (uint8_t i = 0; i < 2; ++i) {
    Stream_SaveToFile(Stream_CreateByBytes(kTen + i, 1, error), names[i].c_str(), error);
  }
  // Read only after both files are written: had the names collided, the first would now hold "1"
  // instead of "0".
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(Bytes(Stream_Save(Stream_CreateByFile(names[i].c_str(), error), error)),
              std::to_string(i));
  }
  EXPECT_EQ(error.Text(), "none");
  std::filesystem::remove_all(folder);
}

}  // namespace
}  // namespace korvo
