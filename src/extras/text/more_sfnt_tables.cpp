/*
 * Decodes the bodies of four font tables, hdmx, kern, loca and post, with a separate Read for each
 * that shares no state with the others. KernTable gathers its pairs in a map that GetKerning
 * searches later, while the other three hand out plain vectors.
 */
#include "extras/text/more_sfnt_tables.h"

#include <algorithm>

#include "common/errors.h"

namespace korvo::text {

HdmxTable HdmxTable::Read(BigEndianBinaryReader reader, int numGlyphs) {
  HdmxTable table;
  table.version = reader.ReadUInt16();
  const int count = reader.ReadInt16();
  const int64_t recordSize = reader.ReadInt32();
  // A record needs two bytes and one more for each glyph, so 12 for 10 glyphs. Reading the size as
  // signed lets a negative one fail here, before the casts to size_t.
  if (count < 0 || recordSize < numGlyphs + 2) {
    throw InvalidOperationException("The font's hdmx table has " + std::to_string(count) +
                                    " records of " + std::to_string(recordSize) + " bytes for " +
                                    std::to_string(numGlyphs) + " glyphs.");
  }
  for (int i = 0; i < count; ++i) {
    // A reader of its own for each record drops the padding: of 16 bytes for 10 glyphs, 4 stay
    // unread and the next record still starts in the right place.
    BigEndianBinaryReader record(reader.ReadBytes(static_cast<size_t>(recordSize)));
    const uint8_t pixelSize = record.ReadByte(), maxWidth = record.ReadByte();
    const auto widths = record.ReadBytes(static_cast<size_t>(numGlyphs));
    table.records.push_back({pixelSize, maxWidth, {widths.begin(), widths.end()}});
  }
  return table;
}

KernTable KernTable::Read(BigEndianBinaryReader reader) {
  KernTable table;
  reader.ReadUInt16();  // version
  const int subtables = reader.ReadUInt16();
  // A pair takes 6 bytes, so 600 bytes allow 100 pairs. All subtables share this allowance,
  // because a short length field can make them overlap and read the same pairs again.
  size_t pairsLeft = reader.Length() / 6;
  for (int i = 0; i < subtables; ++i) {
    const size_t start = reader.Position();
    reader.ReadUInt16();  // version
    const size_t length = reader.ReadUInt16();
    const uint16_t coverage = reader.ReadUInt16();
    // Format 0, horizontal, neither minimum values nor across the line.
    if ((coverage & 0xFF07) == 1) {
      const size_t pairs = reader.ReadUInt16();
      if (pairs > pairsLeft) {
        throw InvalidOperationException("The font's kern table has room for " +
                                        std::to_string(pairsLeft) + " more pairs, not for " +
                                        std::to_string(pairs) + ".");
      }
      pairsLeft -= pairs;
      reader.ReadBytes(6);  // helps of a binary search
      table.pairs_.reserve(table.pairs_.size() + pairs);
      for (size_t pair = 0; pair < pairs; ++pair) {
        // Left and right glyph in one read give the key that GetKerning builds: 3 and 5 become
        // 0x00030005.
        const uint32_t glyphs = reader.ReadUInt32();
        table.pairs_[glyphs] = reader.ReadInt16();
      }
    }
    // Above 10,920 pairs the length does not fit its 16 bits; such a subtable is the last one.
    if (length < 14 || i + 1 == subtables) break;
    reader.SetPosition(start + length);
  }
  return table;
}

int KernTable::GetKerning(uint16_t left, uint16_t right) const {
  const auto pair = pairs_.find(uint32_t{left} << 16 | right);
  return pair == pairs_.end() ? 0 : pair->second;
}

LocaTable LocaTable::Read(BigEndianBinaryReader reader, bool shortOffsets) {
  LocaTable table;
  table.offsets.resize(reader.Remaining() / (shortOffsets ? 2 : 4));
  for (uint32_t& offset : table.offsets) {
    // Short offsets are stored halved: 0x0100 stands for byte 512.
    offset = shortOffsets ? reader.ReadUInt16() * 2u : reader.ReadUInt32();
  }
  return table;
}

PostTableWithNames PostTableWithNames::Read(BigEndianBinaryReader reader) {
  PostTableWithNames table = {PostTable::Read(reader), {}, {}};
  if (table.version != 0x00020000) return table;
  table.nameIndexes = reader.ReadUInt16Array(reader.ReadUInt16());
  int last = 0;
  for (const uint16_t index : table.nameIndexes) {
    if (index < 0x8000) last = std::max<int>(last, index);
  }
  // The highest index says how many names to read: 260 asks for three, stored at 0 to 2. The list
  // may end early where the data does, so compare index - 258 with its size.
  for (int index = 258; index <= last && reader.Remaining() > 0; ++index) {
    const auto name = reader.ReadUpTo(reader.ReadByte());
    table.customNames.emplace_back(name.begin(), name.end());
  }
  return table;
}

}  // namespace korvo::text
