#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "text/code_point_alternates.h"
#include "text/tables/cmap_table.h"
#include "text/tables/sfnt_tables.h"

namespace korvo::text {

// One glyph of a face, in design units. Without vertical metrics, the vertical pair is the
// horizontal one.
struct GlyphInfo {
  int glyphId = 0;
  int advanceWidth = 0, leftSideBearing = 0;
  int advanceHeight = 0, topSideBearing = 0;
  std::span<const char32_t> codePoints;  // that lead to this glyph

  char32_t GetFirstCodePoint() const { return codePoints.empty() ? 0 : codePoints.front(); }
};

// Finds the glyph of a character: the join of a face's character map with its metrics. A character
// that the face lacks may still be found under another code point.
class CharToGlyphMap {
 public:
  // Codes whose glyph the face lacks are dropped.
  CharToGlyphMap(const CmapTable& cmap, HmtxTable hmtx, std::optional<VmtxTable> vmtx,
                 std::vector<CodePointAlternates> alternates);
  CharToGlyphMap(const CharToGlyphMap&) = delete;
  CharToGlyphMap& operator=(const CharToGlyphMap&) = delete;

  // Nothing where the face holds neither the character nor an alternate.
  std::optional<GlyphInfo> GetGlyph(char32_t codePoint) const;
  // Whether the character itself leads to a glyph, without alternates.
  bool Holds(char32_t codePoint) const;
  // The glyph that is drawn for characters that are missing.
  GlyphInfo GetDefaultGlyph() const { return GetGlyphById(0); }
  GlyphInfo GetGlyphOrDefault(char32_t codePoint) const;

  int GlyphCount() const { return hmtx_.GlyphCount(); }
  GlyphInfo GetGlyphById(int glyph) const;  // IndexOutOfRangeException from GlyphCount() on

  // The code point and its alternates, in the order in which they are tried.
  std::vector<char32_t> BuildCandidates(char32_t codePoint) const;

 private:
  using Page = std::array<uint16_t, 256>;  // glyph ids by the low byte of the code point

  uint16_t Find(char32_t codePoint) const;
  uint16_t FindAlternate(char32_t codePoint) const;
  void Associate(char32_t codePoint, uint16_t glyph);

  HmtxTable hmtx_;
  std::optional<VmtxTable> vmtx_;
  std::vector<char32_t> codePoints_;          // grouped by glyph
  std::vector<uint32_t> groupEnds_;           // in codePoints_, by glyph
  std::array<uint16_t, 0x1100> pageOf_ = {};  // by the rest of the code point; page 0 is empty
  std::vector<Page> pages_;
  std::vector<CodePointAlternates> alternates_;
};

}  // namespace korvo::text
