#include "scanner/linear/matching/module_place.h"

#include <algorithm>

namespace korvo::scanner {

void SampleHalfModules(const SampleSequence& line, const ModulePlace& place, int first,
                       std::span<float> values) {
  const auto at = [&](double half) { return PixelAt(place, (first + half) / 2); };
  const int count = static_cast<int>(values.size());
  if (place[1] < 4) {
    // Pixels that are hardly smaller than halves would blur what they share: take the curve
    // through their middles.
    for (int i = 0; i < count; ++i) values[i] = line.Interpolate(at(i + 0.5) - 0.5);
    return;
  }
  double begin = at(0);
  for (int i = 0; i < count; ++i) {
    const double end = at(i + 1);
    values[i] = line.Mean(begin, std::max(end, begin + 0.01));
    begin = end;
  }
}

}  // namespace korvo::scanner
