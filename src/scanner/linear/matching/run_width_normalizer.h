#pragma once

#include <limits>

#include "scanner/linear/matching/sample_sequence.h"
#include "scanner/linear/matching/symbol_layout.h"

namespace korvo::scanner {

// Where a symbol may lie on a line, in pixels.
struct BlurredPlace {
  double begin = 0, end = 0;  // of its bars
  float leastModule = 0, mostModule = std::numeric_limits<float>::max();
};

// Where the characters of a symbology differ in width, nobody knows where each of them begins in a
// blurred symbol, nor how many modules there are. This finds the layouts that are most like the
// picture, as a first guess for ProfileDecoder.
class RunWidthNormalizer {
 public:
  explicit RunWidthNormalizer(const TwoWidthSymbology& symbology) : symbology_(symbology) {}

  // Those of a symbol in this place: the best one first, few or none.
  SymbolLayout::List Normalize(const SampleSequence& line, const BlurredPlace& place) const;

 private:
  const TwoWidthSymbology& symbology_;
};

}  // namespace korvo::scanner
