#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

namespace korvo {

enum class SeekOrigin { Begin = 0, Current = 1, End = 2 };
enum class FileAccess { ReadWrite, Read, ReadWriteWhereAllowed };

// The library's only stream type: bytes that can be read, written and positioned. A stream is for
// one thread at a time. After Close() only Close() and the Can queries may be called; everything
// else throws.
class Stream {
 public:
  virtual ~Stream() = default;

  virtual bool IsOpen() const = 0;
  virtual bool CanWrite() const { return IsOpen(); }
  virtual int64_t Length() const = 0;
  virtual int64_t Position() const = 0;
  virtual void SetPosition(int64_t position) = 0;
  virtual void SetLength(int64_t length) = 0;
  // Reads up to buffer.size() bytes; 0 means the end.
  virtual size_t Read(std::span<uint8_t> buffer) = 0;
  virtual void Write(std::span<const uint8_t> bytes) = 0;
  virtual void Flush() {}
  virtual void Close() = 0;

  int64_t Seek(int64_t offset, SeekOrigin origin);
  int ReadByte();  // -1 at the end
  void WriteByte(uint8_t byte) { Write({&byte, 1}); }
  // Reads until the buffer is full or the stream ends; returns the bytes read.
  size_t ReadFully(std::span<uint8_t> buffer);
  // From the position to the end.
  void CopyTo(Stream& destination, size_t bufferSize = 81920);
};

// Bytes in memory: growing with every write past the end, or fixed to the size of what it was
// made from.
class MemoryStream : public Stream {
 public:
  MemoryStream() = default;
  explicit MemoryStream(std::vector<uint8_t> bytes)
      : bytes_(std::move(bytes)), capacity_(static_cast<int64_t>(bytes_.size())) {}

  bool IsOpen() const override { return open_; }
  int64_t Length() const override;
  int64_t Position() const override;
  void SetPosition(int64_t position) override;
  void SetLength(int64_t length) override;
  size_t Read(std::span<uint8_t> buffer) override;
  void Write(std::span<const uint8_t> bytes) override;
  void Close() override { open_ = false; }

 private:
  void CheckOpen() const;

  std::vector<uint8_t> bytes_;
  int64_t position_ = 0;
  int64_t capacity_ = -1;  // -1: grows
  bool open_ = true;
};

// A regular file, never cut by opening. One opened for reading and writing is created where it is
// missing; one opened for reading must exist. Where writing is not allowed, a file can still be
// opened to be read: changing it then throws NotSupportedException.
class FileStream : public Stream {
 public:
  explicit FileStream(const std::string& path, FileAccess access = FileAccess::ReadWrite);
  ~FileStream() override;
  FileStream(const FileStream&) = delete;
  FileStream& operator=(const FileStream&) = delete;

  bool IsOpen() const override { return file_ >= 0; }
  bool CanWrite() const override { return IsOpen() && canWrite_; }
  int64_t Length() const override;
  int64_t Position() const override;
  void SetPosition(int64_t position) override;
  void SetLength(int64_t length) override;
  size_t Read(std::span<uint8_t> buffer) override;
  void Write(std::span<const uint8_t> bytes) override;
  void Flush() override;
  void Close() override;

  // Makes sure that so many bytes find room on the disk. Neither they nor the length change where
  // this fails.
  void Reserve(int64_t length);

 private:
  void CheckOpen() const;
  void CheckWritable() const;

  int file_ = -1;
  bool canWrite_;
  int64_t position_ = 0;
};

// Reads nothing and drops what is written; closing it changes nothing.
class NullStream : public Stream {
 public:
  bool IsOpen() const override { return true; }
  int64_t Length() const override { return 0; }
  int64_t Position() const override { return 0; }
  void SetPosition(int64_t) override {}
  void SetLength(int64_t) override {}
  size_t Read(std::span<uint8_t>) override { return 0; }
  void Write(std::span<const uint8_t>) override {}
  void Close() override {}
};

}  // namespace korvo
