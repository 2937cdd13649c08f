/*
 * Rebuilds three tables for a font whose glyphs were renumbered or reduced. WriteCmap writes a new
 * character map around one subtable, in format 4 or 12. SubsetPost and FixOs2Version take their
 * table by value and change the bytes in place, after a parsed copy has told them what it holds.
 * The functions share no state, and all numbers are big-endian.
 */
#include "extras/text/table_subsets.h"

#include <bit>

#include "common/binary_writer.h"
#include "common/errors.h"
#include "common/numbers.h"
#include "extras/text/more_sfnt_tables.h"

namespace korvo::text {
namespace {

using Codes = std::map<char32_t, int>;

// One segment for each code: few glyphs of a subset follow each other.
void WriteFormat4(Codes codes, BinaryWriter& writer) {
  // The map sorts this code last, as format 4 needs it. If it is there already, emplace leaves its
  // glyph alone.
  codes.emplace(0xFFFF, 0);  // the last segment, by definition
  const auto count = static_cast<uint32_t>(codes.size());
  // Sixteen bytes are fixed and each segment takes eight, so the 16-bit length has room for 8189
  // segments, the last one included. The search fields come from the largest power of two within
  // the count: 5 segments give power 4 and the fields 8, 2 and 2.
  const uint32_t length = 16 + 8 * count, power = std::bit_floor(count);
  if (length > 0xFFFF || codes.rbegin()->first > 0xFFFF) {
    throw InvalidOperationException("The font's character map has no room for " +
                                    std::to_string(count) + " codes.");
  }
  for (const uint32_t field :
       {4U, length, 0U, 2 * count, 2 * power, static_cast<uint32_t>(std::bit_width(power)) - 1,
        2 * (count - power)}) {
    writer.WriteUInt16(field);
  }
  for (const auto& [code, glyph] : codes) writer.WriteUInt16(code);
  writer.WriteUInt16(0);
  for (const auto& [code, glyph] : codes) writer.WriteUInt16(code);
  // The delta counts modulo 65536: code 0x41 with glyph 3 gives 0xFFC2. The zero range offsets
  // behind it tell readers to use the delta alone.
  for (const auto& [code, glyph] : codes) writer.WriteUInt16(glyph - code);
  for (uint32_t i = 0; i < count; ++i) writer.WriteUInt16(0);
}

void WriteFormat12(const Codes& codes, BinaryWriter& writer) {
  const auto count = static_cast<uint32_t>(codes.size());
  writer.WriteUInt16(12);
  writer.WriteUInt16(0);
  for (const uint32_t field : {16 + 12 * count, 0U, count}) writer.WriteUInt32(field);
  // Start and end of a group are the same code, and the map's order keeps the groups ascending, as
  // the format requires.
  for (const auto& [code, glyph] : codes) {
    for (const uint32_t field :
         {static_cast<uint32_t>(code), static_cast<uint32_t>(code), static_cast<uint32_t>(glyph)}) {
      writer.WriteUInt32(field);
    }
  }
}

}  // namespace

std::vector<uint8_t> WriteCmap(const CmapTable& source, Codes codes) {
  std::erase_if(codes, [](const auto& entry) { return entry.second == 0; });  // missing characters
  constexpr int kHeaderSize = 4, kRecordSize = 8;
  std::vector<uint8_t> table;
  BinaryWriter writer(table, ByteOrder::BigEndian);
  for (const int field : {0, 1, source.platform, source.encoding}) writer.WriteUInt16(field);
  // The subtable begins at byte 12, right behind the header and the only record.
  writer.WriteUInt32(kHeaderSize + kRecordSize);
  if (source.format == 12) {
    WriteFormat12(codes, writer);
  } else {
    WriteFormat4(codes, writer);
  }
  return table;
}

std::vector<uint8_t> SubsetPost(std::vector<uint8_t> post, const std::vector<int>& glyphs) {
  constexpr size_t kHeaderSize = 32, kMemoryFields = 16;
  constexpr uint32_t kStandardNames = 0x00010000, kOwnNames = 0x00020000, kNoNames = 0x00030000;
  // This must come before the resize below, which cuts the names off.
  const auto source = PostTableWithNames::Read(BigEndianBinaryReader(post));
  if (source.version != kStandardNames && source.version != kOwnNames &&
      source.version != kNoNames) {
    throw InvalidOperationException("The font's post table has the unknown version " +
                                    std::to_string(source.version) + ".");
  }
  post.resize(kHeaderSize);
  BinaryWriter writer(post, ByteOrder::BigEndian);
  for (size_t i = kMemoryFields; i < kHeaderSize; i += 4) writer.OverwriteUInt32(i, 0);
  // Standard names go by the order of all glyphs, which is lost.
  if (source.version == kStandardNames) writer.OverwriteUInt32(0, kNoNames);
  if (source.version != kOwnNames) return post;

  constexpr int kFirstOwnName = 258;
  std::vector<uint8_t> names;
  int count = 0;
  writer.WriteUInt16(static_cast<uint32_t>(glyphs.size()));
  for (const int glyph : glyphs) {
    // Standard indexes stay, own names are numbered anew from 258 in the order of the new glyphs:
    // 36, 300, 258 become 36, 258, 259. An index beyond the stored names becomes 0.
    const int index = At(source.nameIndexes, glyph);
    const int own = index - kFirstOwnName;
    if (own < 0 || own >= std::ssize(source.customNames)) {
      writer.WriteUInt16(own < 0 ? index : 0);
      continue;
    }
    const std::string& name = source.customNames[own];
    writer.WriteUInt16(kFirstOwnName + count++);
    names.push_back(static_cast<uint8_t>(name.size()));
    names.insert(names.end(), name.begin(), name.end());
  }
  writer.WriteBytes(names);
  return post;
}

std::vector<uint8_t> FixOs2Version(std::vector<uint8_t> os2) {
  constexpr size_t kSelection = 62;
  constexpr int kSelectionOfVersion3 = 0x3F;
  const Os2Table table = Os2Table::Read(BigEndianBinaryReader(os2));
  if (table.fsSelection <= kSelectionOfVersion3) return os2;
  BinaryWriter writer(os2, ByteOrder::BigEndian);
  // Versions 2 to 4 have the same fields, so a higher number is enough. Older tables are shorter
  // and lose the flags instead: 0x0081 becomes 0x0001.
  if (table.version >= 2) {
    if (table.version < 4) writer.OverwriteUInt16(0, 4);
  } else {
    writer.OverwriteUInt16(kSelection, table.fsSelection & kSelectionOfVersion3);
  }
  return os2;
}

}  // namespace korvo::text
