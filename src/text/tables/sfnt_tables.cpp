/*
 * Reads the fixed tables of a font into plain structures, and its glyph metrics into a table that
 * decodes on demand. Each Read takes the fields in the order of the file, so a read that is moved
 * or left out shifts all that follow. Versions with an unknown layout are refused, as are values
 * that later sums could not work with. MetricsTable needs numbers from other tables: the count of
 * long metrics and the count of glyphs.
 */
#include "text/tables/sfnt_tables.h"

#include <algorithm>
#include <string>

#include "common/errors.h"

namespace korvo::text {
namespace {

constexpr uint32_t kVersion1 = 0x00010000;

// The upper and lower halves are written as plain numbers, so 0x00011000 appears as 1.4096.
[[noreturn]] void ThrowVersion(const char* table, uint32_t version) {
  throw NotSupportedException(std::string("The font's ") + table + " table has version " +
                              std::to_string(version >> 16) + "." +
                              std::to_string(version & 0xFFFF) + ", which is not supported.");
}

// The headers for horizontal and vertical metrics share this layout of 36 bytes. The version is
// only stored, since each caller accepts other ones.
MetricsHeaderTable ReadMetricsHeader(BigEndianBinaryReader& reader) {
  MetricsHeaderTable table;
  table.version = reader.ReadUInt32();
  // Fields of one type that follow each other are filled through a list of pointers, whose order
  // is the order in the file.
  for (int16_t* field : {&table.ascender, &table.descender, &table.lineGap}) {
    *field = reader.ReadInt16();
  }
  table.advanceMax = reader.ReadUInt16();
  for (int16_t* field : {&table.minLeadingBearing, &table.minTrailingBearing, &table.maxExtent,
                         &table.caretSlopeRise, &table.caretSlopeRun, &table.caretOffset}) {
    *field = reader.ReadInt16();
  }
  reader.ReadBytes(10);  // four reserved words and the data format
  table.longMetricCount = reader.ReadUInt16();
  return table;
}

}  // namespace

HeadTable HeadTable::Read(BigEndianBinaryReader reader) {
  if (const uint32_t version = reader.ReadUInt32(); version != kVersion1) {
    ThrowVersion("head", version);
  }
  HeadTable table;
  table.fontRevision = reader.ReadUInt32();
  table.checkSumAdjustment = reader.ReadUInt32();
  // A fixed number that every head table carries; another value means that the bytes are not such
  // a table.
  if (reader.ReadUInt32() != 0x5F0F3CF5) {
    throw NotSupportedException("The font's head table lacks its magic number.");
  }
  table.flags = reader.ReadUInt16();
  table.unitsPerEm = reader.ReadUInt16();
  // This also rules out 0, by which no size could be divided.
  if (table.unitsPerEm < 16 || table.unitsPerEm > 16384) {
    throw InvalidOperationException("The font has " + std::to_string(table.unitsPerEm) +
                                    " units per em, outside 16 to 16384.");
  }
  for (uint32_t& word : table.dates) word = reader.ReadUInt32();
  for (int16_t* field : {&table.xMin, &table.yMin, &table.xMax, &table.yMax}) {
    *field = reader.ReadInt16();
  }
  table.macStyle = reader.ReadUInt16();
  table.lowestRecPpem = reader.ReadUInt16();
  for (int16_t* field :
       {&table.fontDirectionHint, &table.indexToLocFormat, &table.glyphDataFormat}) {
    *field = reader.ReadInt16();
  }
  return table;
}

HheaTable HheaTable::Read(BigEndianBinaryReader reader) {
  const HheaTable table = {ReadMetricsHeader(reader)};
  // Checked after the whole header was read, so a table that is too short fails in the reader
  // first.
  if (table.version != kVersion1) ThrowVersion("hhea", table.version);
  return table;
}

VheaTable VheaTable::Read(BigEndianBinaryReader reader) {
  const VheaTable table = {ReadMetricsHeader(reader)};
  // Version 1.1 is 0x00011000; some fonts write 0x00010001.
  if (table.version != kVersion1 && table.version != 0x00011000 && table.version != 0x00010001) {
    ThrowVersion("vhea", table.version);
  }
  return table;
}

MaxpTable MaxpTable::Read(BigEndianBinaryReader reader) {
  // The braces set the limits to 0, which they keep in the short version.
  MaxpTable table = {};
  table.version = reader.ReadUInt32();
  table.numGlyphs = reader.ReadUInt16();
  // Version 0.5 ends behind the number of glyphs; reading on would run past the table.
  if (table.version == 0x00005000) return table;
  if (table.version != kVersion1) ThrowVersion("maxp", table.version);
  for (uint16_t& limit : table.limits) limit = reader.ReadUInt16();
  return table;
}

MetricsTable MetricsTable::Read(std::vector<uint8_t> bytes, int longMetricCount, int numGlyphs) {
  // Metrics beyond the last glyph are of no use, and without the cut they would count towards the
  // bytes needed.
  longMetricCount = std::min(longMetricCount, numGlyphs);
  // A long metric takes 4 bytes, an advance and a bearing; each glyph behind those has only a
  // bearing of 2. With 3 long metrics and 5 glyphs that is (3 + 5) * 2 = 16 bytes, the same as 3 *
  // 4 + 2 * 2.
  const size_t needed = static_cast<size_t>(longMetricCount + numGlyphs) * 2;
  // Glyphs without any long metric are refused, because GetMetric would have no advance to fall
  // back on and would reach for word -2.
  if (bytes.size() < needed || (longMetricCount == 0 && numGlyphs > 0)) {
    throw IOException("The font's table of " + std::to_string(longMetricCount) +
                      " metrics has too few bytes for " + std::to_string(numGlyphs) + " glyphs.");
  }
  MetricsTable table;
  table.bytes_ = std::move(bytes);
  table.longMetricCount_ = longMetricCount;
  table.numGlyphs_ = numGlyphs;
  return table;
}

GlyphMetric MetricsTable::GetMetric(int glyph) const {
  if (glyph < 0 || glyph >= numGlyphs_) {
    throw IndexOutOfRangeException("The font has no glyph " + std::to_string(glyph) + ".");
  }
  // Reads the big-endian word at a position counted in words. It checks no bounds: the test of the
  // glyph above and that of the size in Read keep it inside the bytes.
  const auto word = [&](int position) {
    const uint8_t* bytes = bytes_.data() + 2 * static_cast<size_t>(position);
    return static_cast<uint16_t>(bytes[0] << 8 | bytes[1]);
  };
  // Glyphs behind the last long metric share its advance, as in fonts whose letters are all
  // equally wide.
  const int metric = std::min(glyph, longMetricCount_ - 1);
  // With 3 long metrics and 5 glyphs, glyph 1 has its advance in word 2 and its bearing in word 3.
  // Glyph 4 takes the advance of metric 2 from word 4 and its bearing from word 3 + 4 = 7, the
  // last of the 8.
  const int bearing = glyph < longMetricCount_ ? 2 * glyph + 1 : longMetricCount_ + glyph;
  return {word(2 * metric), static_cast<int16_t>(word(bearing))};
}

// Takes the reader by reference, unlike the other tables, and so leaves the caller's reader behind
// the 32 bytes of the header.
PostTable PostTable::Read(BigEndianBinaryReader& reader) {
  PostTable table;
  table.version = reader.ReadUInt32();
  table.italicAngle = reader.ReadUInt32();
  table.underlinePosition = reader.ReadInt16();
  table.underlineThickness = reader.ReadInt16();
  table.isFixedPitch = reader.ReadUInt32();
  reader.ReadBytes(16);  // memory that printers of the time needed
  if (table.version != kVersion1 && table.version != 0x00020000 && table.version != 0x00030000) {
    throw InvalidOperationException("The font's post table has an unknown version " +
                                    std::to_string(table.version) + ".");
  }
  return table;
}

Os2Table Os2Table::Read(BigEndianBinaryReader reader) {
  Os2Table table;
  table.version = reader.ReadUInt16();
  table.xAvgCharWidth = reader.ReadInt16();
  table.usWeightClass = reader.ReadUInt16();
  table.usWidthClass = reader.ReadUInt16();
  table.fsType = reader.ReadUInt16();
  for (int16_t* field :
       {&table.ySubscriptXSize, &table.ySubscriptYSize, &table.ySubscriptXOffset,
        &table.ySubscriptYOffset, &table.ySuperscriptXSize, &table.ySuperscriptYSize,
        &table.ySuperscriptXOffset, &table.ySuperscriptYOffset, &table.yStrikeoutSize,
        &table.yStrikeoutPosition, &table.sFamilyClass}) {
    *field = reader.ReadInt16();
  }
  for (uint8_t& digit : table.panose) digit = reader.ReadByte();
  for (uint32_t& word : table.unicodeRange.words) word = reader.ReadUInt32();
  table.achVendId = reader.ReadUInt32();
  table.fsSelection = reader.ReadUInt16();
  table.usFirstCharIndex = reader.ReadUInt16();
  table.usLastCharIndex = reader.ReadUInt16();
  for (int16_t* field : {&table.sTypoAscender, &table.sTypoDescender, &table.sTypoLineGap,
                         &table.usWinAscent, &table.usWinDescent}) {
    *field = reader.ReadInt16();
  }
  // Only the sum is tested, so one of the two may be 0 as long as the other gives the line a
  // height.
  if (table.usWinAscent + table.usWinDescent == 0) {
    throw InvalidOperationException("The font's OS/2 table gives its lines no height.");
  }
  // Each version adds fields at the end, so these are read only where the version promises them.
  // The braces keep the two words in the order of the file.
  if (table.version >= 1) table.codePageRange = {reader.ReadUInt32(), reader.ReadUInt32()};
  if (table.version >= 2) {
    table.sxHeight = reader.ReadInt16();
    table.sCapHeight = reader.ReadInt16();
    table.usDefaultChar = reader.ReadUInt16();
    table.usBreakChar = reader.ReadUInt16();
    table.usMaxContext = reader.ReadUInt16();
  }
  return table;
}

int Os2Table::StyleFromSelection() const {
  // Translates the bits of the font into the library's own style flags: a selection of 0x21 gives
  // kBold | kItalic. Other bits are ignored, and 0 gives a plain style.
  return (fsSelection & 0x20 ? kBold : 0) | (fsSelection & 0x01 ? kItalic : 0) |
         (fsSelection & 0x02 ? kUnderline : 0) | (fsSelection & 0x10 ? kStrikeout : 0);
}

}  // namespace korvo::text
