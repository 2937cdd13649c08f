/*
 * Takes numbers bit by bit out of bytes, across their borders.
 */
#include "scanner/coding/bits.h"

#include <algorithm>
#include <string>

namespace korvo::scanner {

uint32_t BitStream::ReadBits(int n) {
  if (n < 0 || n > 32 || n > TrimmedLength()) {
    throw UnreadableException("Of " + std::to_string(n) + " bits only " +
                              std::to_string(TrimmedLength()) + " are left.");
  }
  uint64_t value = 0;
  for (int end = position_ + n; position_ < end;) {
    // From bit offset 3, seven bits come in two turns: five with rest 0, then two with rest 6.
    const int taken = std::min(8 - BitOffset(), end - position_);
    const int rest = 8 - BitOffset() - taken;
    value = value << taken | (bytes_[Position()] >> rest & ((1 << taken) - 1));
    position_ += taken;
  }
  return static_cast<uint32_t>(value);
}

}  // namespace korvo::scanner
