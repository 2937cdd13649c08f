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
};

}  // namespace korvo
