#pragma once

#include <optional>

#include "common/text.h"

namespace korvo::text {

char32_t FromSurrogates(char16_t high, char16_t low);

// Both throw ArgumentOutOfRangeException for an index outside the text.
bool IsSurrogatePairAt(TextView text, size_t index);
char32_t CodePointAt(TextView text, size_t index);

// Walks a text by code points, and can look one ahead:
//   CodePointEnumerator points(text);
//   while (points.MoveNext()) Use(points.Current(), points.PeekNext());
class CodePointEnumerator {
 public:
  explicit CodePointEnumerator(TextView text) : text_(text) {}

  bool MoveNext();
  char32_t Current() const;  // InvalidOperationException before the first MoveNext
  std::optional<char32_t> PeekNext() const;

 private:
  TextView text_;
  size_t position_ = 0;
  char32_t current_ = 0;
};

}  // namespace korvo::text
