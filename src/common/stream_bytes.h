#pragma once

#include <cstdint>
#include <vector>

#include "common/stream.h"

namespace korvo {

// Whole streams and parts of them as bytes.
struct StreamBytes {
  // From the start, wherever the stream stands.
  static std::vector<uint8_t> ReadAll(Stream& stream);
  // From the position on; fewer where the stream ends.
  static std::vector<uint8_t> ReadBytes(Stream& stream, size_t count);
  // The same without moving the position, filled up with zeros.
  static std::vector<uint8_t> PeekBytes(Stream& stream, size_t count);
  static void Copy(Stream& source, Stream& target) { source.CopyTo(target); }
  // Moves on to the next multiple of `alignment`, with zeros behind the end.
  static void AlignPosition(Stream& stream, int alignment);
};

}  // namespace korvo
