#pragma once

#include <optional>

#include "scanner/linear/matching/bar_pattern.h"
#include "scanner/linear/matching/symbol_character_matcher.h"
#include "symbology/types.h"

// How the scan engines know a linear symbology: by its patterns and a few numbers. Each symbology
// is one object, made on first use and never changed:
//
//   const TwoWidthSymbology& CodabarSymbology::Instance() {
//     static const TwoWidthSymbology symbology(
//         {.readType = BarCodeReadType::Codabar, .quietZoneRatio = 6, .gapAfter = 1}, start, stop,
//         data);
//     return symbology;
//   }
namespace korvo::scanner {

// What is asked of a symbol besides its patterns.
struct SymbologyRules {
  BarCodeReadType readType{};
  // Least white before and after the symbol, in modules (narrow elements).
  float quietZoneRatio = 0;
  // The same after the symbol alone, where less is asked for there.
  std::optional<float> quietZoneBehind = std::nullopt;
  // How many times as wide as a narrow element a wide one may be, for the two-width engine.
  // Standards end at 3; some printers, and our own settings, go up to 5.
  float minWidthRatio = 1.8f, maxWidthRatio = 5.3f;
  // 1 where a narrow space parts two characters and is no part of either.
  int gapAfter = 0;
  // How many modules the first bar of each symbol has, and the last one, for the multi-width
  // engine.
  int outermostBar = 1;
  // Characters between start and stop, where their number is fixed.
  int characterCount = 0;
  // Whether characters and the stop pattern begin with a space, for the multi-width engine.
  bool beginWithSpace = false;
  // How much worse the next best characters must fit where little else tells misread ones, in mean
  // errors of an element.
  float leastCertainty = 0;

  float QuietZoneBehind() const { return quietZoneBehind.value_or(quietZoneRatio); }
};

// The parts of a symbol. Those of EAN and UPC have two halves with a guard between them.
enum class PatternPart { Start, Data, CentreGuard, LeftData, RightData, Stop };

// A symbology of start pattern, characters and stop pattern.
class LinearSymbology {
 public:
  virtual ~LinearSymbology() = default;

  BarCodeReadType ReadType() const { return rules_.readType; }
  const SymbologyRules& Rules() const { return rules_; }
  const SymbolCharacterMatcher& StartPatterns() const { return start_; }
  const SymbolCharacterMatcher& StopPatterns() const { return stop_; }
  const SymbolCharacterMatcher& DataPatterns() const { return data_; }
  virtual const SymbolCharacterMatcher& PatternsOf(PatternPart part) const;

  int StartElementCount() const { return start_.ElementCount(); }
  int StopElementCount() const { return stop_.ElementCount(); }
  int DataElementCount() const { return data_.ElementCount(); }
  // Bars and spaces of the shortest symbol.
  int MinElementCount() const { return minElementCount_; }
  // How wide a symbol is where the number of its characters is fixed, 0 elsewhere.
  int ModuleCount() const { return moduleCount_; }
  // The symbology whose bars these are. The engines match a line once for all its relatives.
  const LinearSymbology& Family() const { return *family_; }

 protected:
  LinearSymbology(const SymbologyRules& rules, SymbolCharacterMatcher start,
                  SymbolCharacterMatcher stop, SymbolCharacterMatcher data);
  // Another name for the symbols of `family`, which must live as long.
  LinearSymbology(BarCodeReadType readType, const LinearSymbology& family);
  LinearSymbology(const LinearSymbology&) = default;

  int minElementCount_ = 0, moduleCount_ = 0;

 private:
  SymbologyRules rules_;
  SymbolCharacterMatcher start_, stop_, data_;
  const LinearSymbology* family_;
};

// Elements are whole numbers of modules, and all characters equally wide.
class MultiWidthSymbology : public LinearSymbology {
 public:
  MultiWidthSymbology(const SymbologyRules& rules, BarPatternList start, BarPatternList stop,
                      BarPatternList data);
  MultiWidthSymbology(BarCodeReadType readType, const MultiWidthSymbology& family)
      : LinearSymbology(readType, family) {}
};

// Elements are narrow or wide. In the patterns 1 is narrow, whatever is more is wide.
class TwoWidthSymbology : public LinearSymbology {
 public:
  TwoWidthSymbology(const SymbologyRules& rules, BarPatternList start, BarPatternList stop,
                    BarPatternList data);
  TwoWidthSymbology(BarCodeReadType readType, const TwoWidthSymbology& family)
      : LinearSymbology(readType, family) {}

  // The same symbols in modules, wide elements two of them and three: those of equally wide
  // characters, such as Codabar's digits. None where most characters differ in width.
  std::span<const MultiWidthSymbology> InModules() const { return inModules_; }

  // The parts of symbols whose characters differ in width, in modules; each with the gap behind it.
  struct UnequalParts {
    SymbolCharacterMatcher start, stop;
    std::vector<SymbolCharacterMatcher> data;  // one for each width, the narrowest first
  };
  // None where all characters are equally wide.
  std::span<const UnequalParts> InUnequalParts() const { return unequalParts_; }

 private:
  std::vector<MultiWidthSymbology> inModules_;
  std::vector<UnequalParts> unequalParts_;
};

// Two halves of equally many digits on both sides of a centre guard (ISO/IEC 15420).
class EanUpcSymbology : public LinearSymbology {
 public:
  EanUpcSymbology(const SymbologyRules& rules, BarPatternList leftHalf, BarPatternList rightHalf);
  EanUpcSymbology(BarCodeReadType readType, const EanUpcSymbology& family)
      : LinearSymbology(readType, family), centre_(family.centre_), rightHalf_(family.rightHalf_) {}

  const SymbolCharacterMatcher& LeftHalfPatterns() const { return DataPatterns(); }
  const SymbolCharacterMatcher& CentreGuardPatterns() const { return centre_; }
  const SymbolCharacterMatcher& RightHalfPatterns() const { return rightHalf_; }
  const SymbolCharacterMatcher& PatternsOf(PatternPart part) const override;

 private:
  SymbolCharacterMatcher centre_, rightHalf_;
};

}  // namespace korvo::scanner
