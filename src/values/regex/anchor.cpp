/*
 * Tells whether an anchor holds at a place by looking only at the units on its two sides and the
 * ends of the text.
 */
#include "values/regex/anchor.h"

#include "values/regex/character_set.h"

namespace korvo::values::regex {
namespace {

bool IsWordUnit(char16_t unit) {
  // Built once, at the first call. Half of a surrogate pair is in none of these classes, so
  // characters beyond U+FFFF do not count as word characters.
  static const CharacterSet set = [] {
    UErrorCode error = U_ZERO_ERROR;
    return CharacterSet(icu::UnicodeSet(u"[\\p{L}\\p{M}\\p{Nd}\\p{Pc}\\u200C\\u200D]", error));
  }();
  return set.Contains(unit);
}

}  // namespace

bool IsAt(Anchor anchor, TextView text, int place) {
  const int end = static_cast<int>(text.size());
  const auto isWord = [&](int index) {
    // Places outside the text count as no word: "ab" has word boundaries at 0 and 2, an empty text
    // has none.
    return index >= 0 && index < end && IsWordUnit(text[index]);
  };
  switch (anchor) {
    case Anchor::kStart:
      return place == 0;
    case Anchor::kEnd:
      return place == end;
    case Anchor::kFinalLineEnd:
      return place == end || (place == end - 1 && text[place] == u'\n');
    case Anchor::kLineStart:
      return place == 0 || text[place - 1] == u'\n';
    case Anchor::kLineEnd:
      return place == end || text[place] == u'\n';
    case Anchor::kWord:
      return isWord(place - 1) != isWord(place);
    case Anchor::kNoWord:
      return isWord(place - 1) == isWord(place);
    case Anchor::kLastMatch:
      break;
  }
  return false;
}

}  // namespace korvo::values::regex
