#pragma once

#include <string_view>

#include "common/text.h"

// Turns the bytes of a symbol into text. Extended channel interpretations (ECI) number the
// character sets.
namespace korvo::scanner::EciTextDecoder {

inline constexpr int kLatin1 = 3;
inline constexpr int kShiftJis = 20;
inline constexpr int kUtf8 = 26;

// What the character set does not have becomes U+FFFD. 0 to 2 count as ISO/IEC 8859-1. Where the
// number stands for no character set that is known here, the text tells so, and each byte stands
// for one character.
Text Decode(int eci, std::string_view bytes);

// The character set of bytes whose symbol names none: UTF-8 where they are valid as that, Shift JIS
// where they are known to be Japanese or can be nothing else, else ISO/IEC 8859-1.
int Guess(std::string_view bytes, bool isJapanese = false);

}  // namespace korvo::scanner::EciTextDecoder
