/*
 * Walks through a span of font bytes with a position that moves on with each read. The single
 * values are all read through ReadBytes, which checks the length before it moves the position, so
 * a failed read leaves the reader where it was. The bytes are viewed and not copied, so their
 * memory must outlive the reader and the spans it hands out.
 */
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "common/errors.h"

namespace korvo::text {

// Reads the big-endian fields of a font table that lies in memory. Reading or seeking beyond its
// end throws IOException, before anything is allocated.
class BigEndianBinaryReader {
 public:
  explicit BigEndianBinaryReader(std::span<const uint8_t> bytes) : bytes_(bytes) {}

  size_t Length() const { return bytes_.size(); }
  size_t Position() const { return position_; }
  size_t Remaining() const { return bytes_.size() - position_; }

  void Seek(size_t position) {
    // A position equal to the length is allowed and leaves nothing to read.
    if (position > bytes_.size()) ThrowEnd(position, 0);
    position_ = position;
  }

  std::span<const uint8_t> ReadBytes(size_t count) {
    // Comparing with what remains avoids the sum of position and count, which could overflow.
    if (count > Remaining()) ThrowEnd(position_, count);
    const auto read = bytes_.subspan(position_, count);
    position_ += count;
    return read;
  }

  uint8_t ReadByte() { return ReadBytes(1)[0]; }
  uint16_t ReadUInt16() {
    const auto b = ReadBytes(2);
    return static_cast<uint16_t>(b[0] << 8 | b[1]);
  }
  uint32_t ReadUInt32() {
    const auto b = ReadBytes(4);
    // The bytes are widened first, as a promoted int shifted by 24 could reach the sign bit.
    return uint32_t{b[0]} << 24 | uint32_t{b[1]} << 16 | uint32_t{b[2]} << 8 | b[3];
  }
  int16_t ReadInt16() { return static_cast<int16_t>(ReadUInt16()); }
  int32_t ReadInt32() { return static_cast<int32_t>(ReadUInt32()); }

  std::vector<uint16_t> ReadUInt16Array(size_t count) {
    // Dividing keeps a huge count from wrapping: with 5 bytes left, 2 values pass and 3 throw.
    if (count > Remaining() / 2) ThrowEnd(position_, count * 2);
    std::vector<uint16_t> values(count);
    for (uint16_t& value : values) value = ReadUInt16();
    return values;
  }

 private:
  [[noreturn]] void ThrowEnd(size_t position, size_t count) const {
    throw IOException("The font data ends after " + std::to_string(bytes_.size()) + " bytes, " +
                      std::to_string(count) + " were to be read from " + std::to_string(position) +
                      ".");
  }

  std::span<const uint8_t> bytes_;
  size_t position_ = 0;
};

}  // namespace korvo::text
