/*
 * Offers other code points under which a font may hold a character. Each function maps one code
 * point to one alternate or 0, and AppendAlternates runs such a function over a growing list of
 * candidates.
 */
#include "text/code_point_alternates.h"

#include "common/text.h"

namespace korvo::text {
namespace {

bool IsWithin(char32_t c, char32_t first, char32_t last) { return c >= first && c <= last; }

}  // namespace

char32_t Windows1252Alternates(char32_t codePoint) {
  if (codePoint < 0x100) return 0;
  for (int byte = 0x80; byte < 0xA0; ++byte) {
    // Searches backwards through the decoder: U+20AC is found at byte 0x80.
    if (DecodeWindows1252(static_cast<uint8_t>(byte)) == codePoint) {
      return static_cast<char32_t>(byte);
    }
  }
  return 0;
}

char32_t Windows1255Alternates(char32_t codePoint) {
  // The Hebrew ranges keep their order in the code page, so an offset is enough: U+05D0 becomes
  // 0xE0 and U+05EA becomes 0xFA.
  if (IsWithin(codePoint, 0x05B0, 0x05C3)) return codePoint - 0x05B0 + 0xC0;
  if (IsWithin(codePoint, 0x05D0, 0x05EA)) return codePoint - 0x05D0 + 0xE0;
  if (IsWithin(codePoint, 0x05F0, 0x05F4)) return codePoint - 0x05F0 + 0xD4;
  switch (codePoint) {
    case 0x20AA:
      return 0xA4;
    // This sign and the next lie below 0x100, where the fallback would return 0.
    case 0x00D7:
      return 0xAA;
    case 0x00F7:
      return 0xBA;
    case 0x200E:
      return 0xFD;
    case 0x200F:
      return 0xFE;
    // Latin letters of Windows-1252 that Windows-1255 lacks.
    case 0x0152:
    case 0x0153:
    case 0x0160:
    case 0x0161:
    case 0x0178:
    case 0x017D:
    case 0x017E:
      return 0;
    default:
      return Windows1252Alternates(codePoint);
  }
}

char32_t SymbolFontAlternates(char32_t codePoint) {
  if (IsWithin(codePoint, 0x20, 0xFF)) return codePoint + 0xF000;
  return IsWithin(codePoint, 0xF020, 0xF0FF) ? codePoint - 0xF000 : 0;
}

char32_t SpaceAlternates(char32_t codePoint) {
  return IsWithin(codePoint, 0x2000, 0x200A) ? U' ' : 0;
}

char32_t UnixGlyphAlternates(char32_t codePoint) {
  switch (codePoint) {
    case 0xF0B7:
      return 0x2022;
    case 0x0000:
      return U' ';
    case 0x22C3:
      return 0x222A;
    case 0x22C5:
      return 0x2219;
    default:
      return 0;
  }
}

void AppendAlternates(CodePointAlternates alternates, std::vector<char32_t>& candidates) {
  // The count is taken beforehand so that additions are not visited. Otherwise 0x41 would add
  // U+F041, which would add 0x41 again, without end.
  const size_t count = candidates.size();
  for (size_t i = 0; i < count; ++i) {
    if (const char32_t other = alternates(candidates[i])) candidates.push_back(other);
  }
}

}  // namespace korvo::text
