/*
 * Looks ahead in a stream and pads it to an alignment.
 */
#include "extras/stream_parts.h"

#include "common/stream_bytes.h"

namespace korvo {

std::vector<uint8_t> PeekBytes(Stream& stream, size_t count) {
  const int64_t position = stream.Position();
  std::vector<uint8_t> bytes = StreamBytes::ReadBytes(stream, count);
  stream.SetPosition(position);
  bytes.resize(count);
  return bytes;
}

void AlignPosition(Stream& stream, int alignment) {
  // Rounds up: with an alignment of 4, 5 gives 8 / 4 * 4 = 8 and 8 stays 8.
  const int64_t target = (stream.Position() + alignment - 1) / alignment * alignment;
  if (stream.Length() < target) stream.SetLength(target);
  stream.SetPosition(target);
}

}  // namespace korvo
