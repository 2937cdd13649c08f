#pragma once

#include <cstdint>
#include <span>
#include <utility>
#include <vector>

#include "common/numbers.h"
#include "extras/scanner/collections.h"

namespace korvo::scanner {

// A fixed number of bits. Get and Set throw ArgumentOutOfRangeException outside it.
class BitArray {
 public:
  explicit BitArray(int length = 0, bool value = false);

  int Length() const { return length_; }
  bool Get(int i) const {
    if (static_cast<uint32_t>(i) >= static_cast<uint32_t>(length_)) ThrowIndex(i);
    return words_[i / 32] >> (i % 32) & 1;
  }
  void Set(int i, bool value) {
    if (static_cast<uint32_t>(i) >= static_cast<uint32_t>(length_)) ThrowIndex(i);
    const uint32_t bit = uint32_t{1} << (i % 32);
    words_[i / 32] = value ? words_[i / 32] | bit : words_[i / 32] & ~bit;
  }

  // The lengths of the runs of equal bits, from bit 0 to the end.
  IntList RunLengths() const;

  bool operator==(const BitArray&) const = default;

 private:
  [[noreturn]] void ThrowIndex(int i) const;

  int length_;
  std::vector<uint32_t> words_;  // bit i is bit i % 32 of word i / 32; those beyond are clear
};

// The modules of a symbol: rows from the top, a set bit is dark. Matrices are equal when size and
// all bits are.
class BitMatrix {
 public:
  explicit BitMatrix(int side) : BitMatrix(side, side) {}
  BitMatrix(int width, int height);

  int Width() const { return width_; }
  int Height() const { return static_cast<int>(rows_.size()); }
  // Rows outside throw IndexOutOfRangeException.
  BitArray& Row(int y) { return At(rows_, y); }
  const BitArray& Row(int y) const { return At(rows_, y); }
  bool Get(int x, int y) const { return Row(y).Get(x); }
  void Set(int x, int y, bool value = true) { Row(y).Set(x, value); }

  // The run lengths of every row.
  std::vector<IntList> ToRowArrays() const;
  // Every row as bytes of 0 and 1.
  std::vector<std::vector<uint8_t>> ToByteRows() const;

  bool operator==(const BitMatrix&) const = default;

 private:
  int width_;
  std::vector<BitArray> rows_;
};

// Strings of bits that are held as one byte of 0 or 1 each, the most significant bit first.
namespace BitPacker {

// One number for every n bits; a shorter last group reads as if zeros followed.
std::vector<int> ToInts(std::span<const uint8_t> bits, int n);
std::vector<uint8_t> ToBytes(std::span<const uint8_t> bits, int n);
// The n lowest bits of `value`.
std::vector<uint8_t> ToBits(int value, int n);

}  // namespace BitPacker

// Reads such a string from front to back.
class ByteCursor {
 public:
  ByteCursor() = default;
  explicit ByteCursor(std::vector<uint8_t> bits) : bits_(std::move(bits)) {}

  int Position() const { return position_; }
  int Remaining() const { return static_cast<int>(bits_.size()) - position_; }

  // The next n bits, or as many as are left. With `peek` the cursor stays.
  std::vector<uint8_t> Take(int n, bool peek = false);
  // Adds the first n of `bits`, or as many as there are.
  void Append(std::span<const uint8_t> bits, int n);

  // Eight bits for every byte.
  static std::vector<uint8_t> ToBits(std::span<const uint8_t> bytes);

 private:
  std::vector<uint8_t> bits_;
  int position_ = 0;
};

}  // namespace korvo::scanner
