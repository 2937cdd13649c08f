/*
 * Chooses the font that draws a character: the given one where it can, else one made from a face
 * that FontSystem finds. One map remembers the answer for each missing character, the other shares
 * a font among characters of the same face.
 */
#include "text/fallback_fonts.h"

#include "text/code_points.h"
#include "text/font_system.h"

namespace korvo::text {
namespace {

bool Draws(const FontFace& face, char32_t codePoint) {
  if (!face.isSymbolFont) return face.Draws(codePoint);
  const auto glyph = face.glyphMap->GetGlyph(codePoint);  // under whatever code
  return glyph && glyph->glyphId != 0;
}

}  // namespace

const std::shared_ptr<const Font>& FallbackFonts::FontOf(char32_t codePoint) {
  if (IsSpace(codePoint) || IsNeverDrawn(codePoint) || Draws(font_->Face(), codePoint)) {
    return font_;
  }
  const auto [entry, isNew] = fontsOfMissing_.try_emplace(codePoint);
  if (isNew) entry->second = FindOther(codePoint);
  return entry->second;
}

std::shared_ptr<const Font> FallbackFonts::FindOther(char32_t codePoint) {
  auto face = FontSystem::Instance().FindFaceWith(codePoint, font_->Face());
  // FontOf stores this answer too, so the search is not repeated.
  if (!face) return font_;
  std::shared_ptr<const Font>& font = otherFonts_[face.get()];
  // The new font keeps its face alive, so the address used as key stays its own.
  if (!font) font = std::make_shared<const Font>(font_->Style(), std::move(face), font_->Size());
  return font;
}

}  // namespace korvo::text
