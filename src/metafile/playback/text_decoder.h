#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "common/text.h"
#include "text/encoding.h"
#include "text/font_face.h"

namespace korvo::metafile {

// Reads the 8-bit texts that are drawn with a font, by the font's character set.
class TextDecoder {
 public:
  explicit TextDecoder(int charset);

  // Bytes that are no text in the font's code page are read as Windows-1252. Each byte of a symbol
  // font becomes one character from U+F000 on.
  Text Decode(std::span<const uint8_t> bytes) const;
  // How many bytes a character takes, and with them advances.
  int ByteCount(char32_t codePoint) const;

 private:
  std::optional<text::Encoding> encoding_;  // none for symbols
};

// The text of which the glyphs would be drawn: the first character that leads to each.
Text GlyphsToText(const text::FontFace& face, std::span<const int32_t> glyphs);

}  // namespace korvo::metafile
