/*
 * Decodes UTF-16 into code points, at an index or as a walk from the start. The walk's position_
 * stands behind the code point taken last, so 0 also means that MoveNext has taken none yet.
 */
#include "extras/text/code_point_enumerator.h"

#include <string>

#include "common/errors.h"
#include "common/guard.h"

namespace korvo::text {
namespace {

bool IsHigh(char16_t unit) { return unit >= 0xD800 && unit < 0xDC00; }
bool IsLow(char16_t unit) { return unit >= 0xDC00 && unit < 0xE000; }

}  // namespace

char32_t FromSurrogates(char16_t high, char16_t low) {
  Guard::InRange(high, 0xD800, 0xDBFF, "high");
  Guard::InRange(low, 0xDC00, 0xDFFF, "low");
  // D83D and DE00 give 0x10000 + 0xF400 + 0x200 = 0x1F600.
  return 0x10000 + ((high - 0xD800) << 10) + (low - 0xDC00);
}

bool IsSurrogatePairAt(TextView text, size_t index) {
  if (index >= text.size()) {
    throw ArgumentOutOfRangeException("The index " + std::to_string(index) +
                                      " is outside a text of " + std::to_string(text.size()) +
                                      " units.");
  }
  // The length is tested before the second unit is read: a high half at the very end is no pair.
  return IsHigh(text[index]) && index + 1 < text.size() && IsLow(text[index + 1]);
}

char32_t CodePointAt(TextView text, size_t index) {
  // A lone half, or the low half of a pair, comes back as its own value.
  return IsSurrogatePairAt(text, index) ? FromSurrogates(text[index], text[index + 1])
                                        : text[index];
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
  // NextCodePoint moves the position it is given, so it gets a copy and the walk stays where it
  // is.
  size_t ahead = position_;
  if (ahead >= text_.size()) return std::nullopt;
  return NextCodePoint(text_, ahead);
}

}  // namespace korvo::text
