#include "text/char_to_glyph_map.h"

#include <utility>

#include "common/errors.h"

namespace korvo::text {
namespace {

constexpr uint16_t kNone = 0xFFFF;  // never a glyph: a face has at most 65,535

}  // namespace

CharToGlyphMap::CharToGlyphMap(const CmapTable& cmap, const HmtxTable& hmtx, const VmtxTable* vmtx,
                               int numGlyphs, std::vector<CodePointAlternates> alternates)
    : alternates_(std::move(alternates)) {
  if (numGlyphs == 0) throw InvalidOperationException("The font has no glyphs.");
  glyphs_.resize(static_cast<size_t>(numGlyphs));
  for (int id = 0; id < numGlyphs; ++id) {
    const GlyphMetric across = hmtx.GetMetric(id);
    const GlyphMetric down = vmtx ? vmtx->GetMetric(id) : across;
    glyphs_[static_cast<size_t>(id)] = {id,           across.advance, across.bearing,
                                        down.advance, down.bearing,   {}};
  }

  pages_.emplace_back().fill(kNone);
  // U+FFFF leads to the default glyph and is the first to do so.
  std::vector<std::pair<char32_t, uint16_t>> pairs = {{0xFFFF, 0}};
  pairs.reserve(cmap.codes.size() + 1);
  for (const MappedCode& mapped : cmap.codes) {
    if (mapped.glyph >= glyphs_.size() || (mapped.code == 0xFFFF && mapped.glyph == 0)) continue;
    pairs.emplace_back(mapped.code, static_cast<uint16_t>(mapped.glyph));
  }
  std::vector<uint32_t> starts(glyphs_.size() + 1);
  for (const auto& [code, glyph] : pairs) ++starts[glyph + 1u];
  for (size_t i = 1; i < starts.size(); ++i) starts[i] += starts[i - 1];
  codePoints_.resize(pairs.size());
  for (size_t id = 0; id < glyphs_.size(); ++id) {
    glyphs_[id].codePoints = {codePoints_.data() + starts[id], starts[id + 1] - starts[id]};
  }
  for (const auto& [code, glyph] : pairs) {
    codePoints_[starts[glyph]++] = code;
    Associate(code, glyph);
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
  return codePoint > 0x10FFFF ? kNone : pages_[pageOf_[codePoint >> 8]][codePoint & 0xFF];
}

const GlyphInfo* CharToGlyphMap::GetGlyph(char32_t codePoint) const {
  if (const uint16_t glyph = Find(codePoint); glyph != kNone) return &glyphs_[glyph];
  for (const char32_t candidate : BuildCandidates(codePoint)) {
    if (const uint16_t glyph = Find(candidate); glyph != kNone) return &glyphs_[glyph];
  }
  return nullptr;
}

const GlyphInfo& CharToGlyphMap::GetGlyphOrDefault(char32_t codePoint) const {
  const GlyphInfo* glyph = GetGlyph(codePoint);
  return glyph ? *glyph : GetDefaultGlyph();
}

std::vector<char32_t> CharToGlyphMap::BuildCandidates(char32_t codePoint) const {
  std::vector<char32_t> candidates = {codePoint};
  for (const CodePointAlternates alternates : alternates_) AppendAlternates(alternates, candidates);
  return candidates;
}

}  // namespace korvo::text
