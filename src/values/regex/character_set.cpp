#include "values/regex/character_set.h"

#include <unicode/uchar.h>

namespace korvo::values::regex {
namespace {

constexpr char16_t kDottedCapital = 0x130, kDotlessSmall = 0x131;

}  // namespace

CharacterSet::CharacterSet(icu::UnicodeSet set) : others_(std::move(set)) {
  for (char16_t unit = 0; unit < 128; ++unit) ascii_[unit] = others_.contains(unit);
  if (others_.getRangeCount() > 16) others_.freeze();  // faster, but a kilobyte larger
}

char16_t LetterCase::Fold(char16_t unit) const {
  if (!isIgnored) return unit;
  return static_cast<char16_t>(
      u_foldCase(unit, isTurkish ? U_FOLD_CASE_EXCLUDE_SPECIAL_I : U_FOLD_CASE_DEFAULT));
}

void LetterCase::Close(icu::UnicodeSet& set) const {
  if (!isIgnored) return;
  const bool hasDotted = set.contains(u'i') || set.contains(kDottedCapital);
  const bool hasDotless = set.contains(u'I') || set.contains(kDotlessSmall);
  set.closeOver(USET_CASE_INSENSITIVE);
  set.removeAllStrings();
  if (!isTurkish) return;
  set.remove(u'i').remove(u'I').remove(kDottedCapital).remove(kDotlessSmall);
  if (hasDotted) set.add(u'i').add(kDottedCapital);
  if (hasDotless) set.add(u'I').add(kDotlessSmall);
}

}  // namespace korvo::values::regex
