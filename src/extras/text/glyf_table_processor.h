#pragma once

#include <cstdint>
#include <span>
#include <unordered_map>
#include <vector>

#include "extras/text/more_sfnt_tables.h"

namespace korvo::text {

// Rewrites TrueType outlines for a font with fewer glyphs.
class GlyfTableProcessor {
 public:
  // All three have to outlive the processor. Offsets are checked against the table as glyphs are
  // taken.
  GlyfTableProcessor(const LocaTable& loca, std::span<const uint8_t> glyf, const HmtxTable& hmtx)
      : loca_(loca), glyf_(glyf), hmtx_(hmtx) {}

  // Takes these glyphs in this order, and behind them those that they are composed of.
  void RewriteSubset(const std::vector<int>& glyphs);

  // Those taken, by their new numbers; and the new tables, each glyph with a width of its own.
  const std::vector<int>& Glyphs() const { return glyphs_; }
  std::vector<uint8_t> Loca(bool shortOffsets) const;
  const std::vector<uint8_t>& Glyf() const { return newGlyf_; }
  const std::vector<uint8_t>& Hmtx() const { return newHmtx_; }

 private:
  std::span<const uint8_t> DataOf(int glyph) const;
  void WriteComposite(std::span<const uint8_t> data);
  int NewNumberOf(int glyph);

  const LocaTable& loca_;
  const std::span<const uint8_t> glyf_;
  const HmtxTable& hmtx_;
  std::vector<int> glyphs_;
  std::unordered_map<int, int> numbers_;  // their new ones
  std::vector<uint32_t> newLoca_;
  std::vector<uint8_t> newGlyf_, newHmtx_;
};

}  // namespace korvo::text
