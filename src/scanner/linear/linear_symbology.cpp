/*
 * Sets up the matchers that linear symbologies compare patterns with, and the least number of
 * elements that a whole symbol takes. The base class sums up the start, stop and data matchers;
 * the derived ones choose between narrow and wide elements and modules, and EAN/UPC adds matchers
 * for its centre guard and right half.
 */
#include "scanner/linear/linear_symbology.h"

#include <algorithm>

namespace korvo::scanner {
namespace {

using Elements = SymbolCharacterMatcher::Elements;

// Too large for a byte. Start and stop share one pattern in EAN/UPC, so that only these values
// tell them apart.
constexpr uint16_t kStartGuard = 256, kCentreGuard = 257, kStopGuard = 258;

}  // namespace

LinearSymbology::LinearSymbology(const SymbologyRules& rules, SymbolCharacterMatcher start,
                                 SymbolCharacterMatcher stop, SymbolCharacterMatcher data)
    : rules_(rules),
      start_(std::move(start)),
      stop_(std::move(stop)),
      data_(std::move(data)),
      family_(this) {
  // A count of 0 still asks for one character. Gaps stand on both sides of each: guards of 3
  // elements, two characters of 5 and a gap of 1 make 3 + 10 + 3 + 3 = 19.
  const int characters = std::max(rules.characterCount, 1);
  minElementCount_ = start_.ElementCount() + characters * data_.ElementCount() +
                     (characters + 1) * rules.gap + stop_.ElementCount();
}

LinearSymbology::LinearSymbology(BarCodeReadType readType, const LinearSymbology& family)
    : LinearSymbology(family) {
  rules_.readType = readType;
}

TwoWidthSymbology::TwoWidthSymbology(const SymbologyRules& rules, BarPatternList start,
                                     BarPatternList stop, BarPatternList data)
    : LinearSymbology(rules, {std::move(start), Elements::NarrowAndWide},
                      {std::move(stop), Elements::NarrowAndWide},
                      {std::move(data), Elements::NarrowAndWide}) {}

MultiWidthSymbology::MultiWidthSymbology(const SymbologyRules& rules, BarPatternList start,
                                         BarPatternList stop, BarPatternList data)
    : LinearSymbology(rules, {std::move(start), Elements::Modules},
                      {std::move(stop), Elements::Modules, !rules.beginWithSpace},
                      {std::move(data), Elements::Modules, !rules.beginWithSpace}) {}

EanUpcSymbology::EanUpcSymbology(const SymbologyRules& rules, BarPatternList leftHalf,
                                 BarPatternList rightHalf)
    : LinearSymbology(rules, {{{symbology::kEanGuard, kStartGuard}}, Elements::Modules},
                      {{{symbology::kEanGuard, kStopGuard}}, Elements::Modules},
                      {std::move(leftHalf), Elements::Modules, false}),
      centre_({{symbology::kEanCentreGuard, kCentreGuard}}, Elements::Modules, false),
      rightHalf_(std::move(rightHalf), Elements::Modules) {
  // The base constructor ran before centre_ existed and could not count it.
  minElementCount_ += centre_.ElementCount();
}

}  // namespace korvo::scanner
