/*
 * Converts, counts and classifies code points for text held as UTF-16. The conversions reject
 * numbers above 0x10FFFF, while the tests are plain range checks, except that IsNeverDrawn asks
 * ICU.
 */
#include "text/code_points.h"

#include <unicode/uchar.h>

#include "common/guard.h"

namespace korvo::text {
namespace {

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
  // Above the basic plane, UTF-16 needs a surrogate pair.
  return codePoint < 0x10000 ? 1 : 2;
}

int CodePoints::Count(TextView text) {
  int count = 0;
  // NextCodePoint moves `i` on itself, so the loop header only counts.
  for (size_t i = 0; i < text.size(); ++count) NextCodePoint(text, i);
  return count;
}

// Without a NUL, find returns npos and substr keeps the whole text.
TextView CodePoints::TrimAtNul(TextView text) { return text.substr(0, text.find(u'\0')); }

bool IsNeverDrawn(char32_t codePoint) {
  constexpr char32_t kFirstLetters = 0x300;  // before them stands the soft hyphen, which is drawn
  return codePoint >= kFirstLetters &&
         u_hasBinaryProperty(static_cast<UChar32>(codePoint), UCHAR_DEFAULT_IGNORABLE_CODE_POINT);
}

bool IsSpace(char32_t codePoint) {
  // Control codes count as spaces, but the no-break space U+00A0 lies just outside the range and
  // does not.
  return codePoint <= U' ' || IsWithin(codePoint, 0x7F, 0x9F) || codePoint == 0x2028 ||
         codePoint == 0x2029 || codePoint == 0x3000;
}

bool UnicodeScripts::IsWideCjk(char32_t c) {
  return IsWithin(c, 0x2E80, 0xA4CF) || IsWithin(c, 0xA960, 0xA97F) ||
         IsWithin(c, 0xAC00, 0xD7FF) || IsWithin(c, 0xF900, 0xFAFF) ||
         IsWithin(c, 0xFE30, 0xFE4F) || IsWithin(c, 0xFF00, 0xFFEF);
}

}  // namespace korvo::text
