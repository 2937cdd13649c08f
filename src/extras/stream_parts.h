#pragma once

#include <cstdint>
#include <vector>

#include "common/stream.h"

namespace korvo {

// From the position on and without moving it, filled up with zeros.
std::vector<uint8_t> PeekBytes(Stream& stream, size_t count);
// Moves on to the next multiple of `alignment`, with zeros behind the end.
void AlignPosition(Stream& stream, int alignment);

}  // namespace korvo
