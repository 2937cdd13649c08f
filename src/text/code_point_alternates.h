#pragma once

#include <vector>

namespace korvo::text {

// Another code point under which a font may hold the same character; 0 where there is none.
using CodePointAlternates = char32_t (*)(char32_t codePoint);

// The single bytes of old code pages, for fonts that are keyed by them.
char32_t Windows1252Alternates(char32_t codePoint);
char32_t Windows1255Alternates(char32_t codePoint);
// Between 0x20..0xFF and U+F020..U+F0FF, where symbol fonts keep their characters.
char32_t SymbolFontAlternates(char32_t codePoint);
// The typographic spaces become a plain one.
char32_t SpaceAlternates(char32_t codePoint);
// Characters that look alike: bullets, unions and dots.
char32_t UnixGlyphAlternates(char32_t codePoint);

// Adds the alternate of every code point that is in the list so far.
void AppendAlternates(CodePointAlternates alternates, std::vector<char32_t>& candidates);

}  // namespace korvo::text
