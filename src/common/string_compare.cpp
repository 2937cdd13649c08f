#include "common/string_compare.h"

#include <unicode/uchar.h>

#include <algorithm>

namespace korvo {
namespace {

// ASCII letters become capitals, which puts them before '_'; all others small letters. Going
// through the capital joins letters that share one, like both small sigmas.
char16_t Fold(char16_t c) {
  if (c < 128) return c >= 'a' && c <= 'z' ? c ^ 0x20 : c;
  const UChar32 folded = u_tolower(u_toupper(c));
  if (folded >= 'a' && folded <= 'z') return static_cast<char16_t>(folded ^ 0x20);
  return folded < 0x10000 ? static_cast<char16_t>(folded) : c;
}

}  // namespace

bool StringCompare::IsBlank(char16_t unit) {
  return unit == '\t' || unit == '\n' || unit == '\r' || unit == ' ';
}

int StringCompare::CompareIgnoreCase(TextView a, TextView b) {
  const size_t common = std::min(a.size(), b.size());
  for (size_t i = 0; i < common; ++i) {
    if (a[i] == b[i]) continue;
    if (const int difference = Fold(a[i]) - Fold(b[i])) return difference;
  }
  return static_cast<int>(a.size()) - static_cast<int>(b.size());
}

bool StringCompare::EqualsIgnoreCase(TextView a, TextView b) {
  return a.size() == b.size() && CompareIgnoreCase(a, b) == 0;
}

Text StringCompare::FoldCase(TextView text) {
  Text folded(text);
  std::transform(folded.begin(), folded.end(), folded.begin(), Fold);
  return folded;
}

}  // namespace korvo
