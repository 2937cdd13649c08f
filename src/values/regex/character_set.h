#pragma once

#include <unicode/uniset.h>

#include <bitset>

#include "common/text.h"

namespace korvo::values::regex {

// Which UTF-16 units a place in a pattern takes.
class CharacterSet {
 public:
  CharacterSet() = default;
  explicit CharacterSet(icu::UnicodeSet set);

  bool Contains(char16_t unit) const { return unit < 128 ? ascii_[unit] : others_.contains(unit); }
  const icu::UnicodeSet& Units() const { return others_; }

 private:
  std::bitset<128> ascii_;
  icu::UnicodeSet others_;
};

// How letters are compared. Turkish and its relatives have two kinds of i.
struct LetterCase {
  bool isIgnored = false;
  bool isTurkish = false;

  char16_t Fold(char16_t unit) const;
  // Adds the other cases of all letters that are in the set.
  void Close(icu::UnicodeSet& set) const;
};

}  // namespace korvo::values::regex
