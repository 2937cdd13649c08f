/*
 * Compares the measured widths of one character with all patterns by least squares, after allowing
 * for one ink spread that is common to its bars and spaces. The constructor lays the patterns out
 * by element, so that costs are worked out for eight at a time. Matching then picks the two lowest
 * costs and works out spread and deviation for the winner alone. Nothing is remembered between
 * calls: a caller that wants the spread to carry over passes the last result in again.
 */
#include "scanner/linear/matching/symbol_character_matcher.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "common/errors.h"
#include "common/vectorized.h"

namespace korvo::scanner {
namespace {

constexpr int kLanes = 8;              // patterns that are worked on at once
// Also the size of the array of costs on the stack. It must stay a multiple of `kLanes`, or a
// padded list could run past its end.
constexpr size_t kMostPatterns = 128;  // Code 16K has the most, 107
constexpr float kNoPattern = 100;      // far from all measured widths
// How much the ink spread of one character may differ from that of those before it: this many
// elements speak for the old value.
constexpr float kInertia = 4;  // by sharp

// Vectorized over patterns: `costs` gets the squared differences that ink spread does not explain.
KORVO_VECTORIZED void Costs(const float* __restrict columns, int stride, int elements,
                            const float* __restrict widths, float sign, float inkSpread,
                            float* __restrict costs) {
  for (int first = 0; first < stride; first += kLanes) {
    float squares[kLanes] = {}, spread[kLanes] = {};
    // The sign turns with each element, so a wider bar and a narrower space both count as positive
    // spread.
    float s = sign;
    for (int e = 0; e < elements; ++e, s = -s) {
      const float* column = columns + e * stride + first;
      for (int i = 0; i < kLanes; ++i) {
        const float difference = widths[e] - column[i];
        squares[i] += difference * difference;
        spread[i] += s * difference;
      }
    }
    for (int i = 0; i < kLanes; ++i) {
      // The best spread is `pull` / (elements + kInertia), and putting it into the sum of squares
      // gives this short form. Six elements that are all off by 0.2 the same way, with no spread
      // known, have squares of 0.24 and a pull of 1.2, which leaves 0.24 - 1.44 / 10 = 0.096. A
      // term that is the same for all patterns is left out here, so costs may be negative until
      // `MatchPart` adds it.
      const float pull = spread[i] + kInertia * inkSpread;
      costs[first + i] = squares[i] - pull * pull / (static_cast<float>(elements) + kInertia);
    }
  }
}

}  // namespace

SymbolCharacterMatcher::SymbolCharacterMatcher(BarPatternList patterns, Elements elements,
                                               bool firstIsBar)
    : patterns_(std::move(patterns)),
      elementCount_(patterns_.ElementCount()),
      stride_(static_cast<int>(patterns_.size() + kLanes - 1) / kLanes * kLanes),
      wideElements_(kMostElements, 0),
      firstSign_(firstIsBar ? 1 : -1),
      columns_(static_cast<size_t>(elementCount_) * stride_, kNoPattern) {
  if (patterns_.size() > kMostPatterns || elementCount_ > kMostElements) {
    throw ArgumentOutOfRangeException("A list holds at most 128 patterns of 16 elements.");
  }
  for (int e = 0; e < elementCount_; ++e) {
    for (size_t i = 0; i < patterns_.size(); ++i) {
      const int width = symbology::ElementWidth(patterns_[i].widths, e);
      columns_[e * stride_ + i] = elements == Elements::Modules ? width : width > 1;
    }
    // The first pattern speaks for all, so the list must not be empty and its patterns should be
    // equally wide. These are printed modules even where the columns hold just 0 and 1.
    moduleCount_ += symbology::ElementWidth(patterns_[0].widths, e);
  }
  for (const BarPattern& pattern : patterns_) {
    int wide = 0;
    for (int e = 0; e < elementCount_; ++e) wide += symbology::ElementWidth(pattern.widths, e) > 1;
    wideElements_ = {std::min(wideElements_.first, wide), std::max(wideElements_.second, wide)};
  }
}

PatternMatch SymbolCharacterMatcher::MatchPart(const WidthSequence& widths, float inkSpread) const {
  float costs[kMostPatterns];
  Costs(columns_.data(), stride_, elementCount_, widths.data(), firstSign_, inkSpread, costs);
  int best = 0;
  PatternMatch match{.cost = std::numeric_limits<float>::max(),
                     .runnerUp = std::numeric_limits<float>::max()};
  const int count = static_cast<int>(patterns_.size());
  // Stops before the padding. Of equal costs the first pattern wins and the next becomes the
  // runner-up, so a tie shows as two equal values. With a single pattern the runner-up stays huge.
  for (int i = 0; i < count; ++i) {
    if (costs[i] < match.cost) {
      match.runnerUp = match.cost;
      match.cost = costs[i];
      best = i;
    } else if (costs[i] < match.runnerUp) {
      match.runnerUp = costs[i];
    }
  }
  match.pattern = patterns_[best];
  // How much wider each bar and narrower each space is than printed.
  std::array<float, kMostElements> wider;
  // The known spread weighs as much as four elements: if 0.1 was known and six elements show 0.2,
  // the new one is (0.4 + 1.2) / 10 = 0.16.
  float spread = kInertia * inkSpread, sign = firstSign_;
  for (int e = 0; e < elementCount_; ++e, sign = -sign) {
    wider[e] = sign * (widths[e] - columns_[e * stride_ + best]);
    spread += wider[e];
  }
  match.inkSpread = spread / (static_cast<float>(elementCount_) + kInertia);
  for (int e = 0; e < elementCount_; ++e) match.deviation += std::abs(wider[e] - match.inkSpread);
  // The term that `Costs` left out. It changes no order, but makes the cost 0 where all elements
  // are off by just the known spread.
  const float known = kInertia * inkSpread * inkSpread;
  match.cost += known;
  match.runnerUp += known;
  return match;
}

}  // namespace korvo::scanner
