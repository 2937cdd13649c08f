/*
 * Builds the patterns and sizes by which a linear symbology is known, all in the constructors. The
 * base class keeps start, stop and data patterns and adds up the elements of the shortest symbol.
 * Two-width symbologies also derive patterns in modules, with wide elements of two and of three;
 * EAN and UPC add a centre guard and a right half.
 */
#include "scanner/linear/matching/linear_symbology.h"

#include <algorithm>
#include <map>

namespace korvo::scanner {
namespace {

using Elements = SymbolCharacterMatcher::Elements;

constexpr uint16_t kStartGuard = 256, kCentreGuard = 257, kStopGuard = 258;  // others are digits

// Wide elements get `wide` modules, but for guards that are wider by themselves; a gap of one
// module follows.
BarPatternList Widen(BarPatternList patterns, int wide, int gap) {
  const int count = patterns.ElementCount();
  for (BarPattern& pattern : patterns) {
    symbology::Widths widths = 0;
    for (int i = 0; i < count; ++i) {
      const int width = symbology::ElementWidth(pattern.widths, i);
      // Each width takes four bits: with `wide` 3 the widths 1 2 1 become 1 3 1, and 1 3 1 1 with
      // a gap. A 4 stays 4 even where `wide` is 2.
      widths = widths << 4 | (width == 1 ? 1 : std::max(wide, width == 4 ? 4 : 0));
    }
    pattern.widths = gap > 0 ? widths << 4 | 1 : widths;
  }
  return patterns;
}

// The characters of each width, the narrowest first.
std::map<int, BarPatternList> ByWidth(const BarPatternList& patterns) {
  std::map<int, BarPatternList> byWidth;
  for (const BarPattern& pattern : patterns) {
    byWidth[symbology::ModuleCount(pattern.widths)].push_back(pattern);
  }
  return byWidth;
}

}  // namespace

LinearSymbology::LinearSymbology(const SymbologyRules& rules, SymbolCharacterMatcher start,
                                 SymbolCharacterMatcher stop, SymbolCharacterMatcher data)
    : rules_(rules),
      start_(std::move(start)),
      stop_(std::move(stop)),
      data_(std::move(data)),
      family_(this) {
  const int characters = std::max(rules.characterCount, 1);
  // A gap follows the start and each character: parts of 7 elements, one character and a gap of 1
  // make 7 + 7 + 2 + 7 = 23.
  minElementCount_ = StartElementCount() + characters * DataElementCount() +
                     (characters + 1) * rules.gapAfter + StopElementCount();
  if (rules.characterCount == 0) return;
  moduleCount_ = start_.ModuleCount() + characters * data_.ModuleCount() + stop_.ModuleCount();
}

LinearSymbology::LinearSymbology(BarCodeReadType readType, const LinearSymbology& family)
    : LinearSymbology(family) {
  // family_ is copied along and not set to this object, so that a relative of a relative still
  // leads to the first family.
  rules_.readType = readType;
}

const SymbolCharacterMatcher& LinearSymbology::PatternsOf(PatternPart part) const {
  if (part == PatternPart::Start) return start_;
  return part == PatternPart::Stop ? stop_ : data_;
}

TwoWidthSymbology::TwoWidthSymbology(const SymbologyRules& rules, BarPatternList start,
                                     BarPatternList stop, BarPatternList data)
    : LinearSymbology(rules, {std::move(start), Elements::NarrowAndWide},
                      {std::move(stop), Elements::NarrowAndWide},
                      {std::move(data), Elements::NarrowAndWide}) {
  for (const int wide : {2, 3}) {
    // The parameters have been moved into the base by now, so the patterns are read back from
    // there.
    const BarPatternList start = Widen(StartPatterns().Patterns(), wide, rules.gapAfter);
    const BarPatternList stop = Widen(StopPatterns().Patterns(), wide, 0);
    const auto characters = ByWidth(Widen(DataPatterns().Patterns(), wide, rules.gapAfter));
    // Needs at least one data pattern, as the result is dereferenced; at a tie the narrower width
    // wins.
    const auto most = std::ranges::max_element(
        characters, {}, [](const auto& ofWidth) { return ofWidth.second.size(); });
    inModules_.emplace_back(rules, start, stop, most->second);
    // Of 7 elements and a gap, two wide ones of 2 modules make 5 + 4 + 1 = 10, three make 4 + 6 +
    // 1 = 11; such characters need a matcher for each width.
    if (characters.size() == 1) continue;
    UnequalParts parts{{start, Elements::Modules}, {stop, Elements::Modules}, {}};
    for (const auto& [width, patterns] : characters) {
      parts.data.emplace_back(patterns, Elements::Modules);
    }
    unequalParts_.push_back(std::move(parts));
  }
}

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
  // The base is built before the centre guard and cannot count it. With 12 characters EAN-13 gets
  // 3 + 48 + 5 + 3 = 59 elements.
  minElementCount_ += centre_.ElementCount();
  moduleCount_ += centre_.ModuleCount();
}

const SymbolCharacterMatcher& EanUpcSymbology::PatternsOf(PatternPart part) const {
  if (part == PatternPart::CentreGuard) return centre_;
  return part == PatternPart::RightData ? rightHalf_ : LinearSymbology::PatternsOf(part);
}

}  // namespace korvo::scanner
