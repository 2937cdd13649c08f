/*
 * Reads a font's character map into one sorted list of codes and glyphs. ChooseSubtable picks a
 * subtable by rank, the reader for its format expands every segment or group into single codes,
 * and SortCodes puts them in order and drops doubles. Codes are counted before they are expanded,
 * since a few bytes can claim a great many.
 */
#include "text/tables/cmap_table.h"

#include <algorithm>

#include "common/errors.h"
#include "common/limits.h"
#include "common/numbers.h"

namespace korvo::text {
namespace {

struct Subtable {
  int platform, encoding, format;
  size_t offset;
};

// Smaller is better; 0 is of no use.
int RankOf(const Subtable& subtable) {
  // Format 12 counts only under this platform and encoding; whatever else is used must have format
  // 4.
  if (subtable.platform == 3 && subtable.encoding == 10 && subtable.format == 12) return 1;
  if (subtable.format != 4) return 0;
  if (subtable.platform == 3 && subtable.encoding == 0) return 2;
  if (subtable.platform == 3 && subtable.encoding == 1) return 3;
  return subtable.platform == 0 ? 4 : 0;
}

Subtable ChooseSubtable(BigEndianBinaryReader reader) {
  if (const int version = reader.ReadUInt16(); version != 0) {
    throw InvalidOperationException("The font's cmap table has version " + std::to_string(version) +
                                    ", not 0.");
  }
  const int count = reader.ReadUInt16();
  Subtable best = {};
  for (int i = 0; i < count; ++i) {
    // Braces evaluate from left to right, so the reads follow the order of the record.
    Subtable subtable = {reader.ReadUInt16(), reader.ReadUInt16(), 0, reader.ReadUInt32()};
    // A second reader looks at the format, so that the first stays at the next record.
    BigEndianBinaryReader start = reader;
    start.SetPosition(subtable.offset);
    subtable.format = start.ReadUInt16();
    const int rank = RankOf(subtable);
    // The empty best has rank 0, which any usable subtable beats. Of two with the same rank, the
    // earlier one stays.
    if (rank != 0 && (RankOf(best) == 0 || rank < RankOf(best))) best = subtable;
  }
  if (RankOf(best) == 0) {
    throw InvalidOperationException("The font has no character map of a known kind.");
  }
  return best;
}

void CountCodes(size_t& decoded, size_t more) {
  decoded += more;
  if (decoded <= limits::kMaxMappedCodes) return;
  throw InvalidOperationException("The font maps more than " +
                                  std::to_string(limits::kMaxMappedCodes) + " codes.");
}

// The reader stands at the subtable's first word.
std::vector<MappedCode> ReadFormat4(BigEndianBinaryReader reader) {
  const int64_t start = reader.Position();
  reader.ReadUInt16();  // format
  const int64_t end = start + reader.ReadUInt16();
  reader.ReadUInt16();  // language
  const size_t segments = reader.ReadUInt16() / 2;
  reader.ReadBytes(6);  // helps of a binary search
  const std::vector<uint16_t> ends = reader.ReadUInt16Array(segments);
  reader.ReadUInt16();
  const std::vector<uint16_t> starts = reader.ReadUInt16Array(segments);
  const std::vector<uint16_t> deltas = reader.ReadUInt16Array(segments);
  const std::vector<uint16_t> rangeOffsets = reader.ReadUInt16Array(segments);
  // Some fonts count up to two glyphs too few into the subtable's length.
  int64_t glyphCount = std::max<int64_t>(end - reader.Position(), 0) / 2;
  // Two glyphs are four bytes, so they are added only if the table goes on that far behind the
  // stated end.
  if (reader.Length() >= end + 4) glyphCount += 2;
  const std::vector<uint16_t> glyphs =
      reader.ReadUInt16Array(std::min(glyphCount, reader.Remaining() / 2));

  std::vector<MappedCode> codes;
  size_t decoded = 0;
  for (size_t i = 0; i < segments; ++i) {
    if (starts[i] > ends[i]) continue;
    CountCodes(decoded, size_t{ends[i]} - starts[i] + 1);
    // The code is wider than 16 bits, because a segment that ends at 0xFFFF would otherwise never
    // end the loop.
    for (uint32_t code = starts[i]; code <= ends[i]; ++code) {
      uint32_t glyph = 0;
      // With an offset of 0, the glyph is the code plus the delta, modulo 0x10000: code 0x41 and
      // delta 0xFFE3 give glyph 0x24. The code 0xFFFF always gets glyph 0.
      if (code != 0xFFFF && rangeOffsets[i] == 0) {
        glyph = (code + deltas[i]) & 0xFFFF;
        if (glyph == 0xFFFF) glyph = 0;
      } else if (code != 0xFFFF && rangeOffsets[i] != 0xFFFF) {
        // The offset counts from its own place, which lies `segments - i` words before the glyphs.
        glyph = At(glyphs, int64_t{rangeOffsets[i] / 2} + (code - starts[i]) -
                               static_cast<int64_t>(segments - i));
        // A 0 in the list means no glyph and must not be moved by the delta. As for the place in
        // the list: with 3 segments, i = 1 and an offset of 4, the segment's first code reads
        // entry 4 / 2 + 0 - 2 = 0.
        if (glyph != 0) glyph = (glyph + deltas[i]) & 0xFFFF;
      }
      codes.push_back({code, glyph});
    }
  }
  return codes;
}

std::vector<MappedCode> ReadFormat12(BigEndianBinaryReader reader) {
  reader.ReadBytes(12);  // format, length, language
  const int64_t groups = reader.ReadUInt32();
  // A group takes 12 bytes. Checked before memory is reserved, so that a wrong count costs none.
  if (groups > reader.Remaining() / 12) {
    throw InvalidOperationException("The font's character map has no room for " +
                                    std::to_string(groups) + " groups.");
  }
  std::vector<MappedCode> codes;
  // Only a guess at the number of codes, capped at 0x10000; the list grows if there are more.
  codes.reserve(std::min<int64_t>(groups * 4, 0x10000));
  size_t decoded = 0;
  for (int64_t i = 0; i < groups; ++i) {
    const uint32_t first = reader.ReadUInt32(), last = reader.ReadUInt32();
    const uint32_t glyph = reader.ReadUInt32();
    // These bounds also keep the sums below within 32 bits: neither the count of codes nor glyph +
    // code - first can overflow.
    if (first > last || last > 0x10FFFF || glyph > 0x7FFFFFFF) {
      throw InvalidOperationException("The font maps the codes " + std::to_string(first) + " to " +
                                      std::to_string(last) + ".");
    }
    CountCodes(decoded, last - first + 1);
    for (uint32_t code = first; code <= last; ++code) codes.push_back({code, glyph + code - first});
  }
  // Gives 0xFFFF no glyph, as ReadFormat4 does. It stands last, so SortCodes prefers it to an
  // entry from a group.
  codes.push_back({0xFFFF, 0});
  return codes;
}

// Puts the codes in order; of several entries for one code the last one counts.
void SortCodes(std::vector<MappedCode>& codes) {
  const auto before = [](const MappedCode& a, const MappedCode& b) { return a.code < b.code; };
  if (!std::is_sorted(codes.begin(), codes.end(), before)) {
    // The sort must be stable, as the loop below takes the last of equal codes for the last in the
    // font.
    std::stable_sort(codes.begin(), codes.end(), before);
  }
  size_t kept = 0;
  for (size_t i = 0; i < codes.size(); ++i) {
    // Of the entries (5, 1), (5, 2), (7, 3), the first is skipped, which leaves (5, 2), (7, 3).
    // Since kept never passes i, the list can be rewritten in place.
    if (i + 1 < codes.size() && codes[i + 1].code == codes[i].code) continue;
    codes[kept++] = codes[i];
  }
  codes.resize(kept);
}

}  // namespace

CmapTable CmapTable::Read(BigEndianBinaryReader reader) {
  const Subtable subtable = ChooseSubtable(reader);
  // ChooseSubtable had a copy of the reader, so this one moves here for the first time.
  reader.SetPosition(subtable.offset);
  CmapTable table = {subtable.platform, subtable.encoding, subtable.format,
                     subtable.format == 12 ? ReadFormat12(reader) : ReadFormat4(reader)};
  SortCodes(table.codes);
  return table;
}

}  // namespace korvo::text
