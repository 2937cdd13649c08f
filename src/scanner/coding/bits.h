#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "common/errors.h"

namespace korvo::scanner {

// A symbol's data is not what a writer makes: decoders throw it, and their callers take it as "not
// readable".
class UnreadableException : public Exception {
 public:
  using Exception::Exception;
};

// Codewords of a byte each, read in pieces of any number of bits.
class BitStream {
 public:
  explicit BitStream(std::vector<uint8_t> bytes) : bytes_(std::move(bytes)) {}

  int Length() const { return static_cast<int>(bytes_.size()); }
  // The byte that the next bit comes from, and how many of its bits are taken.
  int Position() const { return position_ / 8; }
  int BitOffset() const { return position_ % 8; }
  // The bits left. Trailing zero bytes count: they may be data.
  int TrimmedLength() const { return Length() * 8 - position_; }

  // The next n bits (up to 32), the most significant first. Throws UnreadableException, and reads
  // nothing, when fewer are left.
  uint32_t ReadBits(int n);

 private:
  std::vector<uint8_t> bytes_;
  int position_ = 0;  // in bits
};

}  // namespace korvo::scanner
