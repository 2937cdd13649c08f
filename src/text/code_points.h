#pragma once

#include <optional>

#include "common/text.h"

namespace korvo::text {

// Texts count UTF-16 units; drawing and measuring go by code points. An unpaired surrogate is a
// code point of its own value.
struct CodePoints {
  // One or two units; ArgumentOutOfRangeException beyond U+10FFFF, as from CharCount.
  static Text ToString(char32_t codePoint);
  static int CharCount(char32_t codePoint);
  static char32_t FromSurrogates(char16_t high, char16_t low);

  // Both throw ArgumentOutOfRangeException for an index outside the text.
  static bool IsSurrogatePairAt(TextView text, size_t index);
  static char32_t CodePointAt(TextView text, size_t index);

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

// Walks a text by code points, and can look one ahead:
//   CodePointEnumerator points(text);
//   while (points.MoveNext()) Use(points.Current(), points.PeekNext());
class CodePointEnumerator {
 public:
  explicit CodePointEnumerator(TextView text) : text_(text) {}

  bool MoveNext();
  char32_t Current() const;  // InvalidOperationException before the first MoveNext
  std::optional<char32_t> PeekNext() const;

  static int Count(TextView text);

 private:
  TextView text_;
  size_t position_ = 0;
  char32_t current_ = 0;
};

}  // namespace korvo::text
