/*
 * Measures text by adding up glyph advances in design units, rewrites text in the codes that the
 * font uses for its glyphs, and derives the names and cache key of a face from its name table.
 */
#include "text/font_face.h"

#include "text/code_points.h"
#include "text/sfnt_font_parser.h"

namespace korvo::text {

int FontFace::GetAdvanceWidth(char32_t codePoint) const {
  if (IsNeverDrawn(codePoint)) return 0;
  const GlyphInfo glyph = glyphMap->GetGlyphOrDefault(codePoint);
  // A default glyph of 600 units is a placeholder that takes no account of the em.
  if (glyph.advanceWidth == 600 && glyph.GetFirstCodePoint() == 0xFFFF) {
    // On an em of 2048 the placeholder counts as 1228 units. A real glyph of 600 units keeps its
    // width, as its code point is not 0xFFFF.
    return static_cast<int>(static_cast<float>(unitsPerEm) * 0.6F);
  }
  return glyph.advanceWidth;
}

float FontFace::MeasureString(TextView text, float emSize) const {
  // Adds whole units in 64 bits and scales once at the end, so long texts neither overflow nor
  // gather rounding errors.
  int64_t width = 0;
  for (size_t i = 0; i < text.size();) width += GetAdvanceWidth(NextCodePoint(text, i));
  return static_cast<float>(width) / (static_cast<float>(unitsPerEm) / emSize);
}

Text FontFace::ToGlyphString(TextView text) const {
  Text result;
  for (size_t i = 0; i < text.size();) {
    const char32_t codePoint = NextCodePoint(text, i);
    const auto glyph = glyphMap->GetGlyph(codePoint);
    // A glyph with several code points does not tell which one was meant, so the character stays.
    const bool unique = glyph && glyph->codePoints.size() <= 1;
    AppendCodePoint(result, unique ? glyph->GetFirstCodePoint() : codePoint);
  }
  return result;
}

std::optional<std::string> FontFace::GetFilePath() const {
  const auto* source = dynamic_cast<const FontFileSource*>(fontFile.get());
  return source ? std::optional(source->Path()) : std::nullopt;
}

void FontFace::SetNames(const FontNameStore& names) {
  familyNames = names.GetAllNames(NameId::Family);
  familyName = names.GetRequiredName(NameId::Family);
  subfamilyName = names.GetRequiredName(NameId::Subfamily);
  fullName = names.GetRequiredName(NameId::FullName);
  if (const Text* name = names.GetName(NameId::PostScript)) postScriptName = *name;
  const Text separator = u"\n";
  // The line breaks keep "A" and "BC" apart from "AB" and "C".
  faceKey_ = fullName + separator + familyName + separator + FromUtf8(std::to_string(style));
}

}  // namespace korvo::text
