#include "scanner/linear/matching/module_place.h"

#include <algorithm>

#include "common/vectorized.h"

namespace korvo::scanner {
namespace {

// So many halves at once.
constexpr int kBlock = 64;

KORVO_VECTORIZED void Interpolate(const float* __restrict padded, int size, ModulePlace place,
                                  int first, int count, float* __restrict values) {
  for (int i = 0; i < count; ++i) {
    values[i] =
        SampleSequence::Interpolate(padded, size, PixelAt(place, (first + i + 0.5) / 2) - 0.5);
  }
}

// Of at most kBlock halves.
KORVO_VECTORIZED void Average(const float* __restrict samples, const int32_t* __restrict sums,
                              int size, ModulePlace place, int first, int count,
                              float* __restrict values) {
  // Where each half begins: in which pixel, and how much of that lies before it.
  int pixels[kBlock + 1];
  float parts[kBlock + 1], light[kBlock + 1];
  for (int i = 0; i <= count; ++i) {
    const double at = PixelAt(place, (first + i) / 2.0);
    pixels[i] = static_cast<int>(std::max(0.0, std::min(at, size - 1.0)));
    parts[i] = static_cast<float>(at - pixels[i]);
    light[i] = parts[i] * samples[pixels[i]];
  }
  for (int i = 0; i < count; ++i) {
    const float width = static_cast<float>(pixels[i + 1] - pixels[i]) + parts[i + 1] - parts[i];
    const float sum =
        static_cast<float>(sums[pixels[i + 1]] - sums[pixels[i]]) + light[i + 1] - light[i];
    values[i] = width > 0.01f ? sum / width : samples[pixels[i]];
  }
}

}  // namespace

void SampleHalfModules(const SampleSequence& line, const ModulePlace& place, int first,
                       std::span<float> values) {
  const int size = static_cast<int>(line.Size()), count = static_cast<int>(values.size());
  if (place[1] < 4) {
    // Pixels that are hardly smaller than halves would blur what they share: take the curve
    // through their middles.
    return Interpolate(line.Padded(), size, place, first, count, values.data());
  }
  for (int i = 0; i < count; i += kBlock) {
    Average(line.Padded() + SampleSequence::kPadding, line.Sums(), size, place, first + i,
            std::min(count - i, kBlock), &values[i]);
  }
}

}  // namespace korvo::scanner
