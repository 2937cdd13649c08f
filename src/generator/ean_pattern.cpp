/*
 * Turns digits into runs of bars and spaces, with the widths from shared tables. EncodeSupplement
 * checks its text and then has AppendEanDigits, which checks nothing, add one digit at a time.
 */
#include "generator/ean_pattern.h"

#include "common/errors.h"
#include "generator/pattern.h"
#include "symbology/element_patterns.h"
#include "symbology/text_filter.h"

namespace korvo::generator {

void AppendEanDigits(std::string& pattern, TextView digits, std::string_view sets) {
  for (size_t i = 0; i < digits.size(); ++i) {
    // The caller must pass digits only, and at least as many letters in `sets`.
    const symbology::Widths widths = symbology::kEanDigits[digits[i] - u'0'];
    // One table serves three sets: B mirrors the widths of A, and C keeps them but swaps bars and
    // spaces.
    AppendModules(pattern, sets[i] == 'B' ? symbology::Reversed(widths) : widths,
                  sets[i] == 'C' ? First::Bar : First::Space);
  }
}

std::string EncodeSupplement(TextView digits) {
  if (digits.empty()) return {};
  if (!symbology::IsAllDigits(digits) || (digits.size() != 2 && digits.size() != 5)) {
    throw InvalidCodeException("The supplement \"" + ToUtf8(digits) +
                               "\" is neither two nor five digits.");
  }
  const std::string_view sets = symbology::SupplementParity(digits);
  std::string pattern;
  AppendModules(pattern, symbology::kSupplementStart);
  for (size_t i = 0; i < digits.size(); ++i) {
    // A digit of set A or B ends with a bar, so the delineator begins with a space.
    if (i > 0) AppendModules(pattern, symbology::kSupplementDelineator, First::Space);
    AppendEanDigits(pattern, digits.substr(i, 1), sets.substr(i, 1));
  }
  return pattern;
}

}  // namespace korvo::generator
