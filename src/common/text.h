#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace korvo {

// All text inside the library: UTF-16, so that lengths and positions count as callers expect.
// Control codes, U+0000 among them, travel in it.
using Text = std::u16string;
using TextView = std::u16string_view;

// Malformed sequences become U+FFFD, one for each maximal ill-formed part.
Text FromUtf8(std::string_view utf8);

// Unpaired surrogates become U+FFFD.
std::string ToUtf8(TextView text);

// One code point of `text` from `position` on, which moves behind it. An unpaired surrogate is
// returned as it stands.
char32_t NextCodePoint(TextView text, size_t& position);

void AppendCodePoint(Text& text, char32_t codePoint);

// The character of one Windows-1252 byte; the five bytes without one stand for themselves.
char16_t DecodeWindows1252(uint8_t byte);

}  // namespace korvo
