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
  bytes.resize(stream.ReadFully(bytes));
  return bytes;
}

std::vector<uint8_t> StreamBytes::PeekBytes(Stream& stream, size_t count) {
  const int64_t position = stream.Position();
  std::vector<uint8_t> bytes = ReadBytes(stream, count);
  stream.SetPosition(position);
  bytes.resize(count);
  return bytes;
}

void StreamBytes::AlignPosition(Stream& stream, int alignment) {
  const int64_t target = (stream.Position() + alignment - 1) / alignment * alignment;
  if (stream.Length() < target) stream.SetLength(target);
  stream.SetPosition(target);
}

}  // namespace korvo
