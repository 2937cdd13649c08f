/*
 * Tests single UTF-16 units and whole texts, and builds filtered or binary strings from them. The
 * text tests apply a unit test to one unit after another, so a surrogate pair is seen as two
 * units, and neither half passes a test here.
 */
#include "symbology/text_filter.h"

#include <algorithm>

namespace korvo::symbology {
namespace {

// White space as Unicode defines it, within the basic plane.
bool IsWhiteSpace(char16_t c) {
  return c == u' ' || (c >= 0x09 && c <= 0x0D) || c == 0x85 || c == 0xA0 || c == 0x1680 ||
         (c >= 0x2000 && c <= 0x200A) || c == 0x2028 || c == 0x2029 || c == 0x202F || c == 0x205F ||
         c == 0x3000;
}

}  // namespace

// The check for emptiness is needed because all_of holds for an empty range.
bool IsAllDigits(TextView text) { return !text.empty() && std::ranges::all_of(text, IsDigit); }

bool IsCode39Text(TextView text, bool strict) {
  return std::ranges::all_of(text, [strict](char16_t c) {
    if (IsDigit(c) || (c >= u'A' && c <= u'Z')) return true;
    return !strict && TextView(u" $%*+-./:").find(c) != TextView::npos;
  });
}

bool IsBlank(TextView text) { return std::ranges::all_of(text, IsWhiteSpace); }

bool IsInvisible(char16_t c) {
  constexpr char16_t kSoftHyphen = 0xAD, kByteOrderMark = 0xFEFF;
  return c == kSoftHyphen || c == kByteOrderMark || (c >= 0x200B && c <= 0x200F) ||
         (c >= 0x202A && c <= 0x202E) || (c >= 0x2060 && c <= 0x206F);
}

bool IsSign(char16_t c) {
  // In ASCII, all but digits and letters count, so '$' and '+' do too; above it, only the ranges
  // below.
  if (c < 0x80) return !IsDigit(c) && !IsLetter(c);
  const bool isPunctuation = c >= 0x2010 && c <= 0x205E;  // dashes, quotes
  return IsWhiteSpace(c) || isPunctuation || IsInvisible(c);
}

Text KeepChars(TextView text, TextView allowed) {
  Text kept;
  std::ranges::copy_if(text, std::back_inserter(kept),
                       [allowed](char16_t c) { return allowed.find(c) != TextView::npos; });
  return kept;
}

std::string ToBinaryChars(int64_t value, int width) {
  std::string bits;
  // Value 5 at width 4 gives "0101". Shifting by 64 or more is undefined, so the test of `i` comes
  // first and those places become '0', even for a negative value.
  for (int i = width - 1; i >= 0; --i) bits += i < 64 && (value >> i & 1) ? '1' : '0';
  return bits;
}

}  // namespace korvo::symbology
