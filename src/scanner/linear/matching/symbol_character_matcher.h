#pragma once

#include <array>
#include <utility>
#include <vector>

#include "scanner/linear/matching/bar_pattern.h"

namespace korvo::scanner {

struct PatternMatch {
  BarPattern pattern{};
  float cost = 0;       // sum of the squared differences, in modules
  float runnerUp = 0;   // that of the next best pattern
  float deviation = 0;  // sum of the differences but for that of all bars
  float inkSpread = 0;  // how much wider than printed the bars are, in modules
};

// Finds the pattern that is most like measured elements. Print makes all bars a little wider and
// all spaces narrower, or the other way round, so a common difference between them costs little.
class SymbolCharacterMatcher {
 public:
  static constexpr int kMostElements = 16;  // pairs of Interleaved 2 of 5 have ten

  // The elements of one character, in modules; where they are only narrow or wide, these are 0
  // and 1.
  using WidthSequence = std::array<float, kMostElements>;

  enum class Elements { Modules, NarrowAndWide };

  SymbolCharacterMatcher(BarPatternList patterns, Elements elements, bool firstIsBar = true);

  const BarPatternList& Patterns() const { return patterns_; }
  int ElementCount() const { return elementCount_; }
  bool FirstIsBar() const { return firstSign_ > 0; }
  // How wide each of the patterns is.
  int ModuleCount() const { return moduleCount_; }
  // The least and the greatest number of wide elements in a pattern.
  std::pair<int, int> WideElements() const { return wideElements_; }

  // `inkSpread` is what is known so far.
  PatternMatch MatchPart(const WidthSequence& widths, float inkSpread) const;

 private:
  BarPatternList patterns_;
  int elementCount_ = 0, moduleCount_ = 0, stride_ = 0;
  std::pair<int, int> wideElements_;
  float firstSign_ = 1;
  std::vector<float> columns_;  // element after element, each for all patterns
};

}  // namespace korvo::scanner
