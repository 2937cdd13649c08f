#pragma once

#include <array>
#include <span>

#include "scanner/linear/matching/sample_sequence.h"

namespace korvo::scanner {

// Where module m of a symbol lies on a line: place[0] + m place[1] + m * m place[2] pixels from the
// first sample. On tilted and curved labels modules grow from one end to the other.
using ModulePlace = std::array<double, 3>;

inline double PixelAt(const ModulePlace& place, double module) {
  return place[0] + module * (place[1] + module * place[2]);
}

// The grey values of half modules, two for each module, from the `first` half on.
void SampleHalfModules(const SampleSequence& line, const ModulePlace& place, int first,
                       std::span<float> values);

}  // namespace korvo::scanner
