#include "scanner/linear/matching/module_place.h"

#include <algorithm>

#include "common/vectorized.h"
#include "scanner/context/work_limit.h"

namespace korvo::scanner {
namespace {

// So many halves at once.
constexpr int kBlock = 64;

// Of at most kBlock halves. The compiler makes vectors of loops that read one value after the
// other, so that the samples are brought together first.
KORVO_VECTORIZED void Interpolate(const float* __restrict padded, int size, ModulePlace place,
                                  int first, int count, float* __restrict values) {
  int pixels[kBlock];
  float parts[kBlock], samples[4][kBlock];
  const double last = size + SampleSequence::kPadding;
  for (int i = 0; i < count; ++i) {
    const double at = PixelAt(place, (first + i + 0.5) / 2) - 0.5 + SampleSequence::kPadding;
    const auto pixel = static_cast<float>(std::max(1.0, std::min(at, last)));
    pixels[i] = static_cast<int>(pixel);
    parts[i] = pixel - static_cast<float>(pixels[i]);
  }
  for (int i = 0; i < count; ++i) {
    const float* from = padded + pixels[i] - 1;
    for (int k = 0; k < 4; ++k) samples[k][i] = from[k];
  }
  for (int i = 0; i < count; ++i) {
    values[i] =
        SampleSequence::Curve(samples[0][i], samples[1][i], samples[2][i], samples[3][i], parts[i]);
  }
}

// Of at most kBlock halves.
void Average(const float* __restrict samples, const int32_t* __restrict sums, int size,
             ModulePlace place, int first, int count, float* __restrict values) {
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
  WorkLimit::Count(10 * count);  // with what is done with them
  // Pixels that are hardly smaller than halves would blur what they share: take the curve through
  // their middles.
  const bool isSmall = place[1] < 4;
  for (int i = 0; i < count; i += kBlock) {
    const int next = std::min(count - i, kBlock);
    if (isSmall) {
      Interpolate(line.Padded(), size, place, first + i, next, &values[i]);
    } else {
      Average(line.Padded() + SampleSequence::kPadding, line.Sums(), size, place, first + i, next,
              &values[i]);
    }
  }
}

}  // namespace korvo::scanner
