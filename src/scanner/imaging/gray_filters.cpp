#include "scanner/imaging/gray_filters.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "common/vectorized.h"
#include "scanner/imaging/histogram.h"
#include "scanner/imaging/window_sums.h"

namespace korvo::scanner::GrayFilters {

int OtsuThresholdInt(std::span<const int32_t> histogram) { return OtsuBin(histogram).value_or(0); }

uint8_t Histogram(const GrayImage& image) {
  GrayHistogram histogram{};
  CountGrays(image.Data(), histogram);
  return OtsuThreshold(histogram);
}

KORVO_VECTORIZED GrayImage Binarize(const GrayImage& image, uint8_t threshold) {
  GrayImage result(image.Width(), image.Height(), kUnwritten);
  const uint8_t* source = image.Row(0);
  uint8_t* target = result.Row(0);
  const size_t count = image.Data().size();
  for (size_t i = 0; i < count; ++i) target[i] = Binary(source[i] > threshold);
  return result;
}

GrayImage BinarizeOtsu(const GrayImage& image) { return Binarize(image, Histogram(image)); }

KORVO_VECTORIZED GrayImage LocalMeanThreshold(const GrayImage& image, int radius, float factor) {
  const int width = image.Width(), height = image.Height();
  GrayImage result(width, height, kUnwritten);
  WindowSums window(image, radius);
  for (int y = 0; y < height; ++y) {
    window.MoveToNextRow();
    const float *sums = window.Sums(), *areas = window.Areas();
    const uint8_t* source = image.Row(y);
    uint8_t* target = result.Row(y);
    for (int x = 0; x < width; ++x) {
      const float p = source[x], mean = sums[x] / areas[x], above = p - mean;
      const float weight = above / (255 - above) - 1;
      const float threshold = mean * std::abs(weight * factor + 1) + 0.5f;
      target[x] = Binary((source[x] == 255) | ((source[x] != 0) & (p > threshold)));
    }
  }
  return result;
}

}  // namespace korvo::scanner::GrayFilters
