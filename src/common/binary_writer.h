/*
 * Appends integers and bytes to a vector that the caller owns, in the byte order given at the
 * start. Since it writes at the end, the position is the size of the vector, including whatever
 * was in it before. A caller can note Position, write a placeholder, and overwrite it once the
 * value is known.
 */
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "common/binary_reader.h"

namespace korvo {

// Appends the fields of a file to its bytes.
class BinaryWriter {
 public:
  explicit BinaryWriter(std::vector<uint8_t>& bytes, ByteOrder order = ByteOrder::LittleEndian)
      : bytes_(bytes), order_(order) {}

  size_t Position() const { return bytes_.size(); }

  void WriteByte(int value) { bytes_.push_back(static_cast<uint8_t>(value)); }
  void WriteUInt16(uint32_t value) { WriteInteger(value, 2); }
  void WriteUInt32(uint32_t value) { WriteInteger(value, 4); }
  // The lowest `size` bytes.
  void WriteInteger(uint32_t value, int size) {
    for (int i = 0; i < size; ++i) WriteByte(value >> 8 * PlaceOf(i, size));
  }
  // The bytes must not lie in the vector being written, because insert does not allow a range of
  // its own container.
  void WriteBytes(std::span<const uint8_t> bytes) {
    bytes_.insert(bytes_.end(), bytes.begin(), bytes.end());
  }

  // Puts a value into a field that is there already.
  void OverwriteUInt16(size_t position, uint32_t value) { Overwrite(position, value, 2); }
  void OverwriteUInt32(size_t position, uint32_t value) { Overwrite(position, value, 4); }

 private:
  void Overwrite(size_t position, uint32_t value, int size) {
    for (int i = 0; i < size; ++i) {
      // at throws std::out_of_range beyond the end, so the vector never grows here.
      bytes_.at(position + i) = static_cast<uint8_t>(value >> 8 * PlaceOf(i, size));
    }
  }
  // Which byte of the value, counted from the least significant, comes i-th. For size 4 in
  // big-endian order, i = 0 gives 3, a shift by 24 bits.
  int PlaceOf(int i, int size) const { return order_ == ByteOrder::BigEndian ? size - 1 - i : i; }

  std::vector<uint8_t>& bytes_;
  ByteOrder order_;
};

}  // namespace korvo
