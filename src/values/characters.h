#pragma once

#include <unicode/uchar.h>

#include "common/text.h"

namespace korvo::values {

// Those of ASCII alone, which formats are made of.
constexpr bool IsDigit(char16_t c) { return c >= u'0' && c <= u'9'; }
constexpr bool IsLetter(char16_t c) { return (c >= u'a' && c <= u'z') || (c >= u'A' && c <= u'Z'); }

// Of every script, those that keep lines together among them.
inline bool IsBlank(char16_t c) { return u_isUWhiteSpace(c); }

inline TextView Trim(TextView text) {
  while (!text.empty() && IsBlank(text.front())) text.remove_prefix(1);
  while (!text.empty() && IsBlank(text.back())) text.remove_suffix(1);
  return text;
}

}  // namespace korvo::values
