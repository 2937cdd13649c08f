/*
 * Converts only if some character is above U+00FF; U+20AC then becomes three characters.
 */
#include "generator/byte_text.h"

#include <algorithm>

namespace korvo::generator {

Text ToLatin1OrUtf8(const Text& text) {
  if (std::ranges::all_of(text, [](char16_t c) { return c <= 0xFF; })) return text;
  Text bytes;
  // Without the cast, a signed byte 0xE2 would become U+FFE2.
  for (const char byte : ToUtf8(text)) bytes += static_cast<unsigned char>(byte);
  return bytes;
}

}  // namespace korvo::generator
