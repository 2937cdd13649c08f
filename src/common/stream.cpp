/*
 * Moves bytes to and from memory or regular files behind one stream interface. Seek, ReadByte,
 * ReadFully and CopyTo rest on the operations that each kind of stream supplies. Both kinds keep
 * their own position_, which may lie past the end: reading there gives 0 bytes, and writing
 * extends the stream. Their operations check first that the stream is open, and then their
 * arguments, before they change anything.
 */
#include "common/stream.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>

#include "common/errors.h"
#include "common/limits.h"

namespace korvo {
namespace {

void CheckPosition(int64_t position) {
  if (position < 0) {
    throw ArgumentOutOfRangeException("The position " + std::to_string(position) +
                                      " lies before the start of the stream.");
  }
}

// Reads errno, so nothing that may change it should run between the failed call and this one.
[[noreturn]] void ThrowFileError(const std::string& what) {
  throw IOException(what + ": " + std::strerror(errno) + ".");
}

}  // namespace

int64_t Stream::Seek(int64_t offset, SeekOrigin origin) {
  int64_t base = 0;
  if (origin == SeekOrigin::Current) {
    base = Position();
  } else if (origin == SeekOrigin::End) {
    base = Length();
  } else if (origin != SeekOrigin::Begin) {
    throw ArgumentException("The seek origin " + std::to_string(static_cast<int>(origin)) +
                            " is not 0, 1 or 2.");
  }
  int64_t target = 0;
  // Checked before SetPosition sees the sum, since a signed overflow is undefined. An offset of -4
  // from the end of 10 bytes gives 6; a negative target is left for SetPosition to refuse.
  if (__builtin_add_overflow(base, offset, &target)) {
    throw ArgumentOutOfRangeException("The offset " + std::to_string(offset) + " is too large.");
  }
  SetPosition(target);
  return Position();
}

int Stream::ReadByte() {
  uint8_t byte = 0;
  // The int result keeps the end of the stream, -1, apart from the byte 255.
  return Read({&byte, 1}) == 1 ? byte : -1;
}

// One Read may deliver less than was asked for, so only a read of 0 counts as the end. A result
// below the buffer's size means that the stream ended early.
size_t Stream::ReadFully(std::span<uint8_t> buffer) {
  size_t total = 0;
  while (total < buffer.size()) {
    const size_t read = Read(buffer.subspan(total));
    if (read == 0) break;
    total += read;
  }
  return total;
}

void Stream::CopyTo(Stream& destination, size_t bufferSize) {
  if (!destination.IsOpen()) throw ObjectDisposedException("The destination stream is closed.");
  // The lower limit matters: with an empty buffer, Read would return 0 and the loop would end with
  // nothing copied.
  std::vector<uint8_t> buffer(std::clamp<size_t>(bufferSize, 1, size_t{1} << 20));
  // Only what is there now: the destination may be this stream, or the same file, and grow it.
  for (int64_t left = Length() - Position(); left > 0;) {
    const size_t wanted = std::min(buffer.size(), static_cast<size_t>(left));
    const size_t read = Read({buffer.data(), wanted});
    // The source may have become shorter since its length was taken.
    if (read == 0) break;
    destination.Write({buffer.data(), read});
    left -= static_cast<int64_t>(read);
  }
}

void MemoryStream::CheckOpen() const {
  if (!open_) throw ObjectDisposedException("ObjectDisposed_StreamClosed");
}

int64_t MemoryStream::Length() const {
  CheckOpen();
  return static_cast<int64_t>(bytes_.size());
}

int64_t MemoryStream::Position() const {
  CheckOpen();
  return position_;
}

void MemoryStream::SetPosition(int64_t position) {
  CheckOpen();
  CheckPosition(position);
  // This limit also keeps the sum in Write far from overflowing.
  if (position > limits::kMaxMemoryStreamBytes) {
    throw ArgumentOutOfRangeException("The position " + std::to_string(position) +
                                      " is above 2147483647.");
  }
  position_ = position;
}

void MemoryStream::SetLength(int64_t length) {
  CheckOpen();
  if (length < 0 || length > limits::kMaxMemoryStreamBytes) {
    throw ArgumentOutOfRangeException("The length " + std::to_string(length) +
                                      " is outside 0 to 2147483647.");
  }
  // A negative capacity_ means that the stream may grow; any other value is a fixed upper limit.
  if (capacity_ >= 0 && length > capacity_) {
    throw NotSupportedException("NotSupported_MemStreamNotExpandable");
  }
  bytes_.resize(static_cast<size_t>(length));
  position_ = std::min(position_, length);
}

size_t MemoryStream::Read(std::span<uint8_t> buffer) {
  CheckOpen();
  const int64_t left = static_cast<int64_t>(bytes_.size()) - position_;
  // A position past the end makes left negative, which must be caught before the cast to an
  // unsigned type.
  if (left <= 0 || buffer.empty()) return 0;
  const size_t count = std::min(buffer.size(), static_cast<size_t>(left));
  std::memcpy(buffer.data(), bytes_.data() + position_, count);
  position_ += static_cast<int64_t>(count);
  return count;
}

void MemoryStream::Write(std::span<const uint8_t> bytes) {
  CheckOpen();
  // Writing nothing leaves the length alone, even with the position past the end.
  if (bytes.empty()) return;
  // Both limits are tested before the bytes change, so a refused write leaves the stream as it
  // was. Writing 4 bytes at position 8 of 10 ends at 12 and adds only 2 to the length.
  const int64_t end = position_ + static_cast<int64_t>(bytes.size());
  if (capacity_ >= 0 && end > capacity_) {
    throw NotSupportedException("NotSupported_MemStreamNotExpandable");
  }
  if (end > limits::kMaxMemoryStreamBytes) {
    throw IOException("A stream in memory holds at most 2147483647 bytes.");
  }
  if (end > static_cast<int64_t>(bytes_.size())) bytes_.resize(static_cast<size_t>(end));
  std::memcpy(bytes_.data() + position_, bytes.data(), bytes.size());
  position_ = end;
}

FileStream::FileStream(const std::string& path, FileAccess access)
    : canWrite_(access != FileAccess::Read) {
  if (path.empty()) throw ArgumentException("The path of a file stream is empty.");
  // Without O_NONBLOCK, opening a pipe for reading would wait for its writer.
  if (access != FileAccess::Read) {
    // Without O_TRUNC an existing file keeps its contents.
    file_ = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0666);
    const bool isDenied = errno == EACCES || errno == EPERM || errno == EROFS || errno == ETXTBSY;
    // Turns false only if writing was denied and the caller did not insist on reading as well. The
    // file is then opened for reading below, and later writes throw. After other failures it stays
    // true, which skips the second attempt and reports the first error.
    canWrite_ = file_ >= 0 || access == FileAccess::ReadWrite || !isDenied;
  }
  if (!canWrite_) file_ = open(path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
  if (file_ < 0) ThrowFileError("Cannot open the file '" + path + "'");
  struct stat info;
  if (fstat(file_, &info) != 0 || !S_ISREG(info.st_mode)) {
    // The destructor does not run when a constructor throws, so the descriptor has to be closed
    // here.
    close(file_);
    file_ = -1;
    throw IOException("'" + path + "' is not a regular file.");
  }
}

FileStream::~FileStream() { Close(); }

void FileStream::CheckOpen() const {
  if (file_ < 0) throw ObjectDisposedException("ObjectDisposed_FileClosed");
}

void FileStream::CheckWritable() const {
  CheckOpen();
  if (!canWrite_) throw NotSupportedException("NotSupported_UnwritableStream");
}

int64_t FileStream::Length() const {
  CheckOpen();
  struct stat info;
  // The system is asked each time, so changes made through other descriptors are seen.
  if (fstat(file_, &info) != 0) ThrowFileError("Cannot read the length of the file");
  return info.st_size;
}

int64_t FileStream::Position() const {
  CheckOpen();
  return position_;
}

void FileStream::SetPosition(int64_t position) {
  CheckOpen();
  CheckPosition(position);
  position_ = position;
}

void FileStream::SetLength(int64_t length) {
  CheckWritable();
  CheckPosition(length);
  if (ftruncate(file_, length) != 0) ThrowFileError("Cannot set the length of the file");
  position_ = std::min(position_, length);
}

size_t FileStream::Read(std::span<uint8_t> buffer) {
  CheckOpen();
  ssize_t read = 0;
  do {
    // pread and pwrite take the offset as an argument, so position_ alone counts and the
    // descriptor's own offset is never used. A signal may interrupt the call before it has read
    // anything; it is then repeated.
    read = pread(file_, buffer.data(), buffer.size(), position_);
  } while (read < 0 && errno == EINTR);
  if (read < 0) ThrowFileError("Cannot read the file");
  position_ += read;
  return static_cast<size_t>(read);
}

void FileStream::Write(std::span<const uint8_t> bytes) {
  CheckWritable();
  while (!bytes.empty()) {
    // The system may take only part of the bytes, so the loop goes on with the rest. If a later
    // round fails, position_ stands behind what was written.
    const ssize_t written = pwrite(file_, bytes.data(), bytes.size(), position_);
    if (written < 0 && errno == EINTR) continue;
    if (written < 0) ThrowFileError("Cannot write the file");
    position_ += written;
    bytes = bytes.subspan(static_cast<size_t>(written));
  }
}

void FileStream::Reserve(int64_t length) {
  const int64_t before = Length();
  if (length <= 0) return;
  // posix_fallocate returns its error instead of setting errno, where ThrowFileError looks for it.
  // It lengthens a shorter file but never cuts a longer one.
  errno = posix_fallocate(file_, 0, length);
  if (errno == 0) return;
  // A failed attempt may have lengthened the file, so the old length is restored. Those calls can
  // overwrite errno, hence the copy.
  const int failure = errno;
  if (Length() != before) SetLength(before);
  errno = failure;
  ThrowFileError("There is no room for the file");
}

// Write hands its bytes straight to the system, so no buffer waits here. This does not force them
// onto the disk.
void FileStream::Flush() { CheckOpen(); }

void FileStream::Close() {
  if (file_ >= 0) close(file_);
  // Makes a second Close harmless. The system may give the old number to another file, which must
  // not be closed by mistake.
  file_ = -1;
}

}  // namespace korvo
