#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "common/binary_reader.h"

// The tables of a TrueType or OpenType font, field by field as ISO/IEC 14496-22 defines them. Each
// Read takes a reader over the whole table, and throws for a version it does not know and for a
// table that ends early.
namespace korvo::text {

// The bits of a face's style, and of the style that a caller asks for.
enum FontStyle : int { kRegular = 0, kBold = 1, kItalic = 2, kUnderline = 4, kStrikeout = 8 };

struct HeadTable {
  uint32_t fontRevision, checkSumAdjustment;
  uint16_t flags, unitsPerEm;
  std::array<uint32_t, 4> dates;  // created, modified
  int16_t xMin, yMin, xMax, yMax;
  uint16_t macStyle, lowestRecPpem;
  int16_t fontDirectionHint, indexToLocFormat, glyphDataFormat;

  static HeadTable Read(BigEndianBinaryReader reader);
  int StyleFromMacStyle() const { return macStyle & 7; }
};

// hhea, and vhea with "height" for "width" and "top" for "left".
struct MetricsHeaderTable {
  uint32_t version;
  int16_t ascender, descender, lineGap;
  uint16_t advanceMax;
  int16_t minLeadingBearing, minTrailingBearing, maxExtent;
  int16_t caretSlopeRise, caretSlopeRun, caretOffset;
  uint16_t longMetricCount;
};

struct HheaTable : MetricsHeaderTable {
  static HheaTable Read(BigEndianBinaryReader reader);
};

struct VheaTable : MetricsHeaderTable {
  static VheaTable Read(BigEndianBinaryReader reader);
};

struct MaxpTable {
  uint32_t version;
  uint16_t numGlyphs;
  std::array<uint16_t, 13> limits;  // maxPoints to maxComponentDepth; 0 in version 0.5

  static MaxpTable Read(BigEndianBinaryReader reader);
};

struct GlyphMetric {
  uint16_t advance;
  int16_t bearing;
};

// hmtx and vmtx: glyphs past the last full metric share its advance.
class MetricsTable {
 public:
  // IOException where the bytes are too few for all glyphs.
  static MetricsTable Read(std::vector<uint8_t> bytes, int longMetricCount, int numGlyphs);

  int GlyphCount() const { return numGlyphs_; }
  GlyphMetric GetMetric(int glyph) const;  // IndexOutOfRangeException from GlyphCount() on

 private:
  std::vector<uint8_t> bytes_;  // as in the font: few glyphs are ever asked for
  int longMetricCount_ = 0, numGlyphs_ = 0;
};
using HmtxTable = MetricsTable;
using VmtxTable = MetricsTable;

struct PostTable {
  uint32_t version, italicAngle;
  int16_t underlinePosition, underlineThickness;
  uint32_t isFixedPitch;

  // Leaves the reader at the names of the glyphs.
  static PostTable Read(BigEndianBinaryReader& reader);
};

struct CodePageRange {
  static constexpr uint32_t SymbolBit = 0x80000000;

  uint32_t range1 = 0, range2 = 0;
  bool operator==(const CodePageRange&) const = default;
};

// Which blocks of Unicode a face says it supports.
struct UnicodeRange {
  std::array<uint32_t, 4> words = {};
  bool operator==(const UnicodeRange&) const = default;

  // The number of the bit that stands for a code point's block, or -1.
  static int BitOf(char32_t codePoint);
  bool Contains(char32_t codePoint) const;
};

struct Os2Table {
  uint16_t version;
  int16_t xAvgCharWidth;
  uint16_t usWeightClass, usWidthClass, fsType;
  int16_t ySubscriptXSize, ySubscriptYSize, ySubscriptXOffset, ySubscriptYOffset;
  int16_t ySuperscriptXSize, ySuperscriptYSize, ySuperscriptXOffset, ySuperscriptYOffset;
  int16_t yStrikeoutSize, yStrikeoutPosition, sFamilyClass;
  std::array<uint8_t, 10> panose;
  UnicodeRange unicodeRange;
  uint32_t achVendId;
  uint16_t fsSelection, usFirstCharIndex, usLastCharIndex;
  int16_t sTypoAscender, sTypoDescender, sTypoLineGap, usWinAscent, usWinDescent;
  CodePageRange codePageRange;           // from version 1 on
  int16_t sxHeight = 0, sCapHeight = 0;  // from version 2 on, like the rest
  uint16_t usDefaultChar = 0, usBreakChar = 0, usMaxContext = 0;

  static Os2Table Read(BigEndianBinaryReader reader);
  int StyleFromSelection() const;
};

}  // namespace korvo::text
