#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "text/cmap_table.h"
#include "text/code_point_alternates.h"
#include "text/sfnt_tables.h"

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
  // Codes whose glyph the face lacks are dropped. `vmtx` may be null.
  CharToGlyphMap(const CmapTable& cmap, const HmtxTable& hmtx, const VmtxTable* vmtx, int numGlyphs,
                 std::vector<CodePointAlternates> alternates);
  CharToGlyphMap(const CharToGlyphMap&) = delete;
  CharToGlyphMap& operator=(const CharToGlyphMap&) = delete;

  const GlyphInfo* GetGlyph(char32_t codePoint) const;  // null: neither it nor an alternate
  // The glyph that is drawn for characters that are missing.
  const GlyphInfo& GetDefaultGlyph() const { return glyphs_.front(); }
  const GlyphInfo& GetGlyphOrDefault(char32_t codePoint) const;
  std::span<const GlyphInfo> Glyphs() const { return glyphs_; }

  // The code point and its alternates, in the order in which they are tried.
  std::vector<char32_t> BuildCandidates(char32_t codePoint) const;

 private:
  using Page = std::array<uint16_t, 256>;  // glyph ids by the low byte of the code point

  uint16_t Find(char32_t codePoint) const;
  void Associate(char32_t codePoint, uint16_t glyph);

  std::vector<GlyphInfo> glyphs_;
  std::vector<char32_t> codePoints_;          // grouped by glyph
  std::array<uint16_t, 0x1100> pageOf_ = {};  // by the rest of the code point; page 0 is empty
  std::vector<Page> pages_;
  std::vector<CodePointAlternates> alternates_;
};

}  // namespace korvo::text
