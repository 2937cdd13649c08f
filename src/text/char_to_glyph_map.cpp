/*
 * Joins a character map with glyph metrics and answers lookups in both directions. The constructor
 * fills a two-level page table from code point to glyph, and one array of code points grouped by
 * glyph for the way back. GetGlyph tries the character itself, then its alternates, and hands the
 * glyph found to GetGlyphById, which adds metrics and code points.
 */
#include "text/char_to_glyph_map.h"

#include <utility>

#include "common/errors.h"

namespace korvo::text {
namespace {

constexpr uint16_t kNone = 0xFFFF;  // never a glyph: a face has at most 65,535

}  // namespace

CharToGlyphMap::CharToGlyphMap(const CmapTable& cmap, HmtxTable hmtx, std::optional<VmtxTable> vmtx,
                               std::vector<CodePointAlternates> alternates)
    : hmtx_(std::move(hmtx)), vmtx_(std::move(vmtx)), alternates_(std::move(alternates)) {
  const size_t glyphCount = static_cast<size_t>(hmtx_.GlyphCount());
  if (glyphCount == 0) throw InvalidOperationException("The font has no glyphs.");
  // U+FFFF with glyph 0 is left out because it is entered separately below and would otherwise
  // stand in the group twice.
  const auto isKept = [&](const MappedCode& mapped) {
    return mapped.glyph < glyphCount && (mapped.code != 0xFFFF || mapped.glyph != 0);
  };

  // Sorts the codes by glyph: counts them, adds up where each group starts, and deals them out,
  // after which the starts have become ends. U+FFFF leads to the default glyph, as its first code.
  groupEnds_.resize(glyphCount);
  // With three glyphs and the codes A to 1, B to 2, C to 1, the counts 0, 1, 2 add up to the
  // starts 0, 1, 3. Dealing out U+FFFF, A, B and C turns them into the ends 1, 3, 4.
  std::vector<uint32_t>& starts = groupEnds_;
  for (const MappedCode& mapped : cmap.codes) {
    // Each code counts towards the start of the next group, so those of the last glyph need no
    // count.
    if (isKept(mapped) && mapped.glyph + 1 < glyphCount) ++starts[mapped.glyph + 1];
  }
  if (glyphCount > 1) ++starts[1];
  for (size_t i = 1; i < glyphCount; ++i) starts[i] += starts[i - 1];
  // One place more for U+FFFF. Dropped codes leave unused places at the end, which no group
  // reaches.
  codePoints_.resize(cmap.codes.size() + 1);
  // Page 0 must come first and stay empty: the zeros in pageOf_ lead to it, and Associate takes 0
  // to mean that a page has yet to be made.
  pages_.emplace_back().fill(kNone);
  codePoints_[starts[0]++] = 0xFFFF;
  Associate(0xFFFF, 0);
  for (const MappedCode& mapped : cmap.codes) {
    if (!isKept(mapped)) continue;
    codePoints_[starts[mapped.glyph]++] = mapped.code;
    Associate(mapped.code, static_cast<uint16_t>(mapped.glyph));
  }
}

void CharToGlyphMap::Associate(char32_t codePoint, uint16_t glyph) {
  uint16_t& page = pageOf_[codePoint >> 8];
  if (page == 0) {
    page = static_cast<uint16_t>(pages_.size());
    pages_.emplace_back().fill(kNone);
  }
  pages_[page][codePoint & 0xFF] = glyph;
}

uint16_t CharToGlyphMap::Find(char32_t codePoint) const {
  // U+1F600 is entry 0x00 of the page for 0x1F6. The limit keeps the index within the 0x1100
  // entries of pageOf_.
  return codePoint > 0x10FFFF ? kNone : pages_[pageOf_[codePoint >> 8]][codePoint & 0xFF];
}

uint16_t CharToGlyphMap::FindAlternate(char32_t codePoint) const {
  for (const char32_t candidate : BuildCandidates(codePoint)) {
    if (const uint16_t glyph = Find(candidate); glyph != kNone) return glyph;
  }
  return kNone;
}

bool CharToGlyphMap::Holds(char32_t codePoint) const {
  const uint16_t glyph = Find(codePoint);
  return glyph != kNone && glyph != 0;
}

std::optional<GlyphInfo> CharToGlyphMap::GetGlyph(char32_t codePoint) const {
  uint16_t glyph = Find(codePoint);
  if (glyph == kNone) glyph = FindAlternate(codePoint);
  return glyph == kNone ? std::nullopt : std::optional(GetGlyphById(glyph));
}

GlyphInfo CharToGlyphMap::GetGlyphOrDefault(char32_t codePoint) const {
  const auto glyph = GetGlyph(codePoint);
  return glyph ? *glyph : GetDefaultGlyph();
}

GlyphInfo CharToGlyphMap::GetGlyphById(int glyph) const {
  const GlyphMetric across = hmtx_.GetMetric(glyph);
  const GlyphMetric down = vmtx_ ? vmtx_->GetMetric(glyph) : across;
  const uint32_t start = glyph == 0 ? 0 : groupEnds_[static_cast<size_t>(glyph) - 1];
  const uint32_t end = groupEnds_[static_cast<size_t>(glyph)];
  // The span points into codePoints_, so the result must not outlive this map.
  return {glyph,        across.advance, across.bearing,
          down.advance, down.bearing,   std::span(codePoints_).subspan(start, end - start)};
}

std::vector<char32_t> CharToGlyphMap::BuildCandidates(char32_t codePoint) const {
  std::vector<char32_t> candidates = {codePoint};
  // Each function also sees what the earlier ones added, so their order decides which candidates
  // arise and which is tried first.
  for (const CodePointAlternates alternates : alternates_) AppendAlternates(alternates, candidates);
  return candidates;
}

}  // namespace korvo::text
