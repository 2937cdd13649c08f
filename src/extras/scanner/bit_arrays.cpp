/*
 * Stores bits in 32-bit words or one to a byte, and converts between bits, numbers, bytes and run
 * lengths. In the conversions to and from numbers the first bit is the most significant. A matrix
 * is a list of bit rows of one width, and the cursor hands out bits from a position that moves on
 * as they are taken.
 */
#include "extras/scanner/bit_arrays.h"

#include <algorithm>
#include <string>

#include "common/errors.h"

namespace korvo::scanner {
namespace {

int CheckLength(int length) {
  if (length >= 0) return length;
  throw ArgumentOutOfRangeException("There cannot be " + std::to_string(length) + " bits.");
}

}  // namespace

BitArray::BitArray(int length, bool value)
    : length_(CheckLength(length)),
      words_((static_cast<size_t>(length) + 31) / 32, value ? ~0u : 0) {
  // Bits past the length stay 0 in the last word: a length of 35 gives two words, the second being
  // (1 << 3) - 1 = 7.
  if (value && length % 32 != 0) words_.back() = (uint32_t{1} << (length % 32)) - 1;
}

void BitArray::ThrowIndex(int i) const {
  throw ArgumentOutOfRangeException("Bit " + std::to_string(i) + " is outside the " +
                                    std::to_string(length_) + " there are.");
}

// Only the lengths are kept, not which value came first: 0, 0, 1, 1, 1, 0 gives 2, 3, 1. No bits
// give an empty list.
IntList BitArray::RunLengths() const {
  IntList runs;
  for (int i = 0; i < length_; ++i) {
    if (i > 0 && Get(i) == Get(i - 1)) {
      ++runs.back();
    } else {
      runs.push_back(1);
    }
  }
  return runs;
}

BitMatrix::BitMatrix(int width, int height)
    : width_(CheckLength(width)), rows_(CheckLength(height), BitArray(width)) {}

std::vector<IntList> BitMatrix::ToRowArrays() const {
  std::vector<IntList> rows;
  for (const BitArray& row : rows_) rows.push_back(row.RunLengths());
  return rows;
}

std::vector<std::vector<uint8_t>> BitMatrix::ToByteRows() const {
  std::vector<std::vector<uint8_t>> rows(rows_.size(), std::vector<uint8_t>(width_));
  for (size_t y = 0; y < rows.size(); ++y) {
    for (int x = 0; x < width_; ++x) rows[y][x] = rows_[y].Get(x);
  }
  return rows;
}

std::vector<int> BitPacker::ToInts(std::span<const uint8_t> bits, int n) {
  if (n < 1 || n > 32) {
    throw ArgumentOutOfRangeException("A group has 1 to 32 bits, not " + std::to_string(n) + ".");
  }
  std::vector<int> values((bits.size() + n - 1) / n);
  for (size_t i = 0; i < bits.size(); ++i) {
    // A short last group is filled up with zeros at its low end: 1, 0, 1, 1, 1 with n = 3 gives 5
    // and 6. Shifting as unsigned lets a group of 32 bits use the top bit.
    values[i / n] |= static_cast<int>(static_cast<uint32_t>(bits[i] & 1) << (n - 1 - i % n));
  }
  return values;
}

std::vector<uint8_t> BitPacker::ToBytes(std::span<const uint8_t> bits, int n) {
  const std::vector<int> values = ToInts(bits, n);
  // Of a group of more than 8 bits only the low 8 remain.
  return {values.begin(), values.end()};
}

std::vector<uint8_t> BitPacker::ToBits(int value, int n) {
  std::vector<uint8_t> bits(std::clamp(n, 0, 32));
  for (size_t i = 0; i < bits.size(); ++i) bits[bits.size() - 1 - i] = value >> i & 1;
  return bits;
}

std::vector<uint8_t> ByteCursor::Take(int n, bool peek) {
  // Near the end fewer bits than asked for come back, and a negative n gives none.
  n = std::clamp(n, 0, Remaining());
  const auto first = bits_.begin() + position_;
  if (!peek) position_ += n;
  return {first, first + n};
}

void ByteCursor::Append(std::span<const uint8_t> bits, int n) {
  const size_t count = std::min(bits.size(), static_cast<size_t>(std::max(n, 0)));
  for (const uint8_t bit : bits.first(count)) bits_.push_back(bit & 1);
}

std::vector<uint8_t> ByteCursor::ToBits(std::span<const uint8_t> bytes) {
  std::vector<uint8_t> bits;
  bits.reserve(bytes.size() * 8);
  for (const uint8_t byte : bytes) {
    for (int shift = 7; shift >= 0; --shift) bits.push_back(byte >> shift & 1);
  }
  return bits;
}

}  // namespace korvo::scanner
