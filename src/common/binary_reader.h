/*
 * Reads integers, arrays and raw bytes one after another from a span, in a byte order that can be
 * changed between reads. Nearly every read goes through ReadBytes, which tests the count against
 * what is left before it moves the position, so a read that is refused there leaves the position
 * where it was. The span is not copied: the memory must outlive the reader and the spans it hands
 * out.
 */
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "common/errors.h"

namespace korvo {

enum class ByteOrder { LittleEndian, BigEndian };

// Reads the fields of a file that lies in memory. Reading beyond its end throws IOException, before
// anything is allocated.
class BinaryReaderHelper {
 public:
  explicit BinaryReaderHelper(std::span<const uint8_t> bytes,
                              ByteOrder order = ByteOrder::LittleEndian)
      : bytes_(bytes), order_(order) {}

  void SetByteOrder(ByteOrder order) { order_ = order; }

  int64_t Length() const { return static_cast<int64_t>(bytes_.size()); }
  int64_t Position() const { return static_cast<int64_t>(position_); }
  int64_t Remaining() const { return Length() - Position(); }
  void SetPosition(int64_t position) {
    // The position just behind the last byte is allowed; nothing is left to read there.
    if (position < 0 || position > Length()) ThrowEnd(position, 0);
    position_ = static_cast<size_t>(position);
  }
  void Skip(int64_t count) { ReadBytes(count); }

  std::span<const uint8_t> ReadBytes(int64_t count) {
    // Compared with what is left rather than added to the position, so that a huge count cannot
    // overflow. A negative count is refused too, so Skip cannot go back.
    if (count < 0 || count > Remaining()) ThrowEnd(Position(), count);
    const auto read = bytes_.subspan(position_, static_cast<size_t>(count));
    position_ += static_cast<size_t>(count);
    return read;
  }
  // The bytes that are left, where they are fewer than `count`.
  std::span<const uint8_t> ReadUpTo(int64_t count) {
    return ReadBytes(count < Remaining() ? count : Remaining());
  }

  uint8_t ReadByte() { return ReadBytes(1)[0]; }
  uint16_t ReadUInt16() { return static_cast<uint16_t>(ReadInteger<2>()); }
  uint32_t ReadUInt32() { return ReadInteger<4>(); }
  int16_t ReadInt16() { return static_cast<int16_t>(ReadUInt16()); }
  int32_t ReadInt32() { return static_cast<int32_t>(ReadUInt32()); }
  // Ignores the byte order that is set. The result lies between 0 and 16777215, so it is never
  // negative.
  int32_t ReadUInt24BigEndian() {
    const auto b = ReadBytes(3);
    return b[0] << 16 | b[1] << 8 | b[2];
  }
  std::vector<uint16_t> ReadUInt16Array(int64_t count) {
    // Tested for the whole array before the vector is made. Halving what is left avoids doubling
    // count, which could overflow; with 7 bytes left, 3 values are the most.
    if (count < 0 || count > Remaining() / 2) ThrowEnd(Position(), count);
    std::vector<uint16_t> values(static_cast<size_t>(count));
    for (uint16_t& value : values) value = ReadUInt16();
    return values;
  }
  // One character for each byte.
  std::string ReadChars(int64_t count) {
    const auto b = ReadBytes(count);
    return {b.begin(), b.end()};
  }

 private:
  template <int kSize>
  uint32_t ReadInteger() {
    const auto b = ReadBytes(kSize);
    uint32_t value = 0;
    for (int i = 0; i < kSize; ++i) {
      // Takes the most significant byte first in either order. The bytes 34 12 in little-endian
      // order are read from the back: 0x12, then 0x1234.
      value = value << 8 | b[order_ == ByteOrder::BigEndian ? i : kSize - 1 - i];
    }
    return value;
  }

  [[noreturn]] void ThrowEnd(int64_t position, int64_t count) const {
    throw IOException("The data ends after " + std::to_string(bytes_.size()) + " bytes, " +
                      std::to_string(count) + " were to be read from " + std::to_string(position) +
                      ".");
  }

  std::span<const uint8_t> bytes_;
  size_t position_ = 0;
  ByteOrder order_;
};

// That of font files.
struct BigEndianBinaryReader : BinaryReaderHelper {
  explicit BigEndianBinaryReader(std::span<const uint8_t> bytes)
      : BinaryReaderHelper(bytes, ByteOrder::BigEndian) {}
};

}  // namespace korvo
