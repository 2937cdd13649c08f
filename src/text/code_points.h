#pragma once

#include "common/text.h"

namespace korvo::text {

// Texts count UTF-16 units; drawing and measuring go by code points. An unpaired surrogate is a
// code point of its own value.
struct CodePoints {
  // One or two units; ArgumentOutOfRangeException beyond U+10FFFF, as from CharCount.
  static Text ToString(char32_t codePoint);
  static int CharCount(char32_t codePoint);
  static int Count(TextView text);
  static TextView TrimAtNul(TextView text);
};

// Steers how other characters are drawn, and takes no room.
bool IsNeverDrawn(char32_t codePoint);
// Is nothing but room: blanks and control characters.
bool IsSpace(char32_t codePoint);

struct UnicodeScripts {
  // East Asian characters that fill a square.
  static bool IsWideCjk(char32_t c);
};

}  // namespace korvo::text
