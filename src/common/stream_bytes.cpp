/*
 * Copies a stream's bytes into a vector that is sized from the stream's length before anything is
 * read.
 */
#include "common/stream_bytes.h"

#include <algorithm>

namespace korvo {

std::vector<uint8_t> StreamBytes::ReadAll(Stream& stream) {
  stream.SetPosition(0);
  return ReadBytes(stream, static_cast<size_t>(std::max<int64_t>(stream.Length(), 0)));
}

std::vector<uint8_t> StreamBytes::ReadBytes(Stream& stream, size_t count) {
  const int64_t left = std::max<int64_t>(stream.Length() - stream.Position(), 0);
  std::vector<uint8_t> bytes(std::min(count, static_cast<size_t>(left)));
  // Cuts the vector where the stream ends before its stated length.
  bytes.resize(stream.ReadFully(bytes));
  return bytes;
}

}  // namespace korvo
