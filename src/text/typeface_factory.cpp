/*
 * Opens the typeface behind a font face and takes glyph outlines from it. GetTypeface prefers the
 * file of the face and falls back on bytes in memory; BuildGlyphOutlines relies on it and returns
 * an empty map where it gives null.
 */
#include "text/typeface_factory.h"

namespace korvo::text {

std::shared_ptr<const raster::Typeface> TypefaceFactory::GetTypeface(const FontFace& face) {
  if (const auto path = face.GetFilePath()) return raster::Typeface::Open(*path, face.faceIndex);
  const auto* memory = dynamic_cast<const FontMemorySource*>(face.fontFile.get());
  return memory ? raster::Typeface::Open(memory->Bytes(), face.faceIndex) : nullptr;
}

std::map<char32_t, VectorPath> TextPathBuilder::BuildGlyphOutlines(const Font& font,
                                                                   TextView text) {
  std::map<char32_t, VectorPath> outlines;
  const auto typeface = TypefaceFactory::GetTypeface(font.Face());
  if (!typeface) return outlines;
  for (size_t i = 0; i < text.size();) {
    const char32_t codePoint = NextCodePoint(text, i);
    const auto [entry, added] = outlines.try_emplace(codePoint);
    // A character that occurs again already has its outline, and the index has moved past it.
    if (!added) continue;
    const auto glyph = font.Face().glyphMap->GetGlyphOrDefault(codePoint).glyphId;
    entry->second = typeface->Outline(static_cast<uint32_t>(glyph), font.HasSyntheticBold());
    // Outlines come at a size of one em, so the font's size is the whole scale.
    AffineMatrix scale;
    scale.ScalePrepend(font.Size(), font.Size());
    entry->second.Transform(scale);
  }
  return outlines;
}

}  // namespace korvo::text
