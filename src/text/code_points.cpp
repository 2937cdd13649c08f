#include "text/code_points.h"

#include <unicode/uchar.h>

#include "common/errors.h"
#include "common/guard.h"

namespace korvo::text {
namespace {

bool IsHigh(char16_t unit) { return unit >= 0xD800 && unit < 0xDC00; }
bool IsLow(char16_t unit) { return unit >= 0xDC00 && unit < 0xE000; }

bool IsWithin(char32_t c, char32_t first, char32_t last) { return c >= first && c <= last; }

}  // namespace

Text CodePoints::ToString(char32_t codePoint) {
  Guard::InRange(codePoint, 0, 0x10FFFF, "codePoint");
  Text text;
  AppendCodePoint(text, codePoint);
  return text;
}

int CodePoints::CharCount(char32_t codePoint) {
  Guard::InRange(codePoint, 0, 0x10FFFF, "codePoint");
  return codePoint < 0x10000 ? 1 : 2;
}

char32_t CodePoints::FromSurrogates(char16_t high, char16_t low) {
  Guard::InRange(high, 0xD800, 0xDBFF, "high");
  Guard::InRange(low, 0xDC00, 0xDFFF, "low");
  return 0x10000 + ((high - 0xD800) << 10) + (low - 0xDC00);
}

bool CodePoints::IsSurrogatePairAt(TextView text, size_t index) {
  if (index >= text.size()) {
    throw ArgumentOutOfRangeException("The index " + std::to_string(index) +
                                      " is outside a text of " + std::to_string(text.size()) +
                                      " units.");
  }
  return IsHigh(text[index]) && index + 1 < text.size() && IsLow(text[index + 1]);
}

char32_t CodePoints::CodePointAt(TextView text, size_t index) {
  return IsSurrogatePairAt(text, index) ? FromSurrogates(text[index], text[index + 1])
                                        : text[index];
}

TextView CodePoints::TrimAtNul(TextView text) { return text.substr(0, text.find(u'\0')); }

bool IsNeverDrawn(char32_t codePoint) {
  constexpr char32_t kFirstLetters = 0x300;  // before them stands the soft hyphen, which is drawn
  return codePoint >= kFirstLetters &&
         u_hasBinaryProperty(static_cast<UChar32>(codePoint), UCHAR_DEFAULT_IGNORABLE_CODE_POINT);
}

bool IsSpace(char32_t codePoint) {
  return codePoint <= U' ' || IsWithin(codePoint, 0x7F, 0x9F) || codePoint == 0x2028 ||
         codePoint == 0x2029 || codePoint == 0x3000;
}

bool UnicodeScripts::IsWideCjk(char32_t c) {
  return IsWithin(c, 0x2E80, 0xA4CF) || IsWithin(c, 0xA960, 0xA97F) ||
         IsWithin(c, 0xAC00, 0xD7FF) || IsWithin(c, 0xF900, 0xFAFF) ||
         IsWithin(c, 0xFE30, 0xFE4F) || IsWithin(c, 0xFF00, 0xFFEF);
}

bool CodePointEnumerator::MoveNext() {
  if (position_ >= text_.size()) return false;
  current_ = NextCodePoint(text_, position_);
  return true;
}

char32_t CodePointEnumerator::Current() const {
  if (position_ == 0) throw InvalidOperationException("The walk over the text has not begun.");
  return current_;
}

std::optional<char32_t> CodePointEnumerator::PeekNext() const {
  size_t ahead = position_;
  if (ahead >= text_.size()) return std::nullopt;
  return NextCodePoint(text_, ahead);
}

int CodePointEnumerator::Count(TextView text) {
  int count = 0;
  for (CodePointEnumerator points(text); points.MoveNext();) ++count;
  return count;
}

}  // namespace korvo::text
