/*
 * Builds a font file in memory from tables added by tag and then writes it in two pieces,
 * directory and data. The map keeps the tags sorted, which gives the directory its order, and the
 * data follows in the same order.
 */
#include "extras/text/sfnt_writer.h"

#include <bit>

#include "common/binary_writer.h"
#include "common/errors.h"

namespace korvo::text {

void SfntWriter::AddTable(const std::string& tag, std::vector<uint8_t> bytes) {
  if (!tables_.emplace(tag, std::move(bytes)).second) {
    throw ArgumentException("The font has the table '" + tag + "' already.");
  }
}

uint32_t SfntWriter::ComputeChecksum(std::span<const uint8_t> table) {
  uint32_t sum = 0;
  // The bytes 01 02 03 04 05 give 0x01020304 + 0x05000000 = 0x06020304. Overflow wraps around, as
  // the format wants.
  for (size_t i = 0; i < table.size(); ++i) sum += uint32_t{table[i]} << 8 * (3 - i % 4);
  return sum;
}

void SfntWriter::WriteTo(Stream& stream) const {
  constexpr size_t kHeaderSize = 12, kRecordSize = 16;
  const auto count = static_cast<uint32_t>(tables_.size());
  const uint32_t power = std::bit_floor(count);

  std::vector<uint8_t> directory, data;
  BinaryWriter writer(directory, ByteOrder::BigEndian);
  writer.WriteUInt32(version_);
  writer.WriteUInt16(count);
  // For 10 tables the power is 8, and the three search fields become 128, 3 and 32.
  writer.WriteUInt16(kRecordSize * power);
  writer.WriteUInt16(std::bit_width(power) - 1);
  writer.WriteUInt16(kRecordSize * (count - power));
  for (const auto& [tag, bytes] : tables_) {
    for (const char c : tag) writer.WriteByte(c);
    writer.WriteUInt32(ComputeChecksum(bytes));
    // Taken before the table is appended: with 2 tables the first starts at 12 + 32 = 44. This
    // holds only for tags of four characters, which make a record 16 bytes long.
    writer.WriteUInt32(static_cast<uint32_t>(kHeaderSize + kRecordSize * count + data.size()));
    writer.WriteUInt32(static_cast<uint32_t>(bytes.size()));
    data.insert(data.end(), bytes.begin(), bytes.end());
    // Pads 10 bytes to 12, so that the next table starts on a multiple of four; the recorded
    // length stays 10.
    data.resize((data.size() + 3) / 4 * 4);
  }
  stream.Write(directory);
  stream.Write(data);
}

}  // namespace korvo::text
