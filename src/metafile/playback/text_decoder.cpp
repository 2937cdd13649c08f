/*
 * Turns the bytes or glyph numbers of text records into text. The character set is resolved once,
 * in the constructor, and an encoding_ without a value then makes both decoding and byte counting
 * take the path for symbols.
 */
#include "metafile/playback/text_decoder.h"

#include "text/char_to_glyph_map.h"
#include "text/code_points.h"
#include "text/encoding_tables.h"

namespace korvo::metafile {
namespace {

constexpr int kSymbolCharset = 2, kWindows1252 = 1252;

text::Encoding EncodingOf(int charset) {
  const int codePage = text::EncodingTables::MapCodePage(charset, kWindows1252);
  return text::Encoding(text::Encoding::IsKnown(codePage) ? codePage : kWindows1252);
}

}  // namespace

TextDecoder::TextDecoder(int charset) {
  if (charset != kSymbolCharset) encoding_ = EncodingOf(charset);
}

Text TextDecoder::Decode(std::span<const uint8_t> bytes) const {
  Text text;
  if (!encoding_) {
    // Byte 0x41 becomes U+F041.
    for (const uint8_t byte : bytes) text += static_cast<char16_t>(0xF000 + byte);
    return text;
  }
  const std::string_view chars(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  text = encoding_->Decode(chars);
  // One replacement character is enough to have the whole text read again, not just the bytes that
  // failed, so that a text never mixes two code pages.
  if (text.find(u'\uFFFD') == Text::npos) return text;
  return text::Encoding(kWindows1252).Decode(chars);
}

int TextDecoder::ByteCount(char32_t codePoint) const {
  if (!encoding_ || encoding_->MaxBytesPerUnit() == 1) return 1;
  return static_cast<int>(encoding_->Encode(text::CodePoints::ToString(codePoint)).size());
}

Text GlyphsToText(const text::FontFace& face, std::span<const int32_t> glyphs) {
  Text text;
  for (const int32_t value : glyphs) {
    // Only the low 16 bits name the glyph. Numbers beyond the font's last glyph are read as glyph
    // 0, which keeps the lookup in range.
    const int glyph = value & 0xFFFF;
    const bool isKnown = glyph < face.glyphMap->GlyphCount();
    AppendCodePoint(text, face.glyphMap->GetGlyphById(isKnown ? glyph : 0).GetFirstCodePoint());
  }
  return text;
}

}  // namespace korvo::metafile
