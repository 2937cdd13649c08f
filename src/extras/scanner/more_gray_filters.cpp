/*
 * Turns grey images into dark and light ones, with thresholds taken from the whole image, from a
 * window around each pixel, or from both. The global way counts the greys, asks OtsuBin for a
 * threshold and applies it in Binarize. AdaptiveThreshold and MidRangeThreshold each prepare two
 * helper images, a centre and a contrast per pixel, and leave the decision to
 * CompareWithSurroundings. LocalDeviationThreshold works out a threshold per pixel instead, and
 * Combined joins its result with the global one.
 */
#include "extras/scanner/more_gray_filters.h"

#include <cmath>
#include <cstdlib>

#include "common/vectorized.h"
#include "extras/scanner/histogram.h"
#include "scanner/imaging/min_max_filter.h"
#include "scanner/imaging/window_sums.h"

namespace korvo::scanner::GrayFilters {
namespace {

// Dark is what is not above `center` where the contrast stands out, and what the whole image calls
// dark elsewhere.
KORVO_VECTORIZED GrayImage CompareWithSurroundings(const GrayImage& image, const GrayImage& center,
                                                   const GrayImage& contrast) {
  const int width = image.Width(), height = image.Height();
  // Both limits come from the helper images, not from the image itself. Where every pixel is 200,
  // all centres are 200 and all contrasts 0, so both limits are 0, neither test below holds and
  // the result is light.
  const uint8_t darkCenter = Histogram(center), flat = Histogram(contrast);
  GrayImage result(width, height, kUnwritten);
  const uint8_t *p = image.Row(0), *m = center.Row(0), *c = contrast.Row(0);
  uint8_t* target = result.Row(0);
  const size_t count = image.Data().size();
  for (size_t i = 0; i < count; ++i) {
    // The bitwise operators evaluate every comparison, which keeps branches out of the loop.
    const bool local = p[i] <= m[i], global = (m[i] < darkCenter) & (p[i] < darkCenter);
    const bool dark = (p[i] == 0) | ((c[i] > flat) & local) | ((c[i] <= flat) & global);
    target[i] = Binary(!dark);
  }
  return result;
}

}  // namespace

int OtsuThresholdInt(std::span<const int32_t> histogram) { return OtsuBin(histogram).value_or(0); }

// Returns a threshold, not the counts; GrayImageOps::Histogram is the one that returns the bins.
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
  // The threshold itself must fall on the dark side, since Otsu's bin is the last of the darker
  // class. An image of nothing but 90 gets the threshold 0 and becomes light throughout.
  for (size_t i = 0; i < count; ++i) target[i] = Binary(source[i] > threshold);
  return result;
}

GrayImage BinarizeOtsu(const GrayImage& image) { return Binarize(image, Histogram(image)); }

KORVO_VECTORIZED GrayImage AdaptiveThreshold(const GrayImage& image, int radius) {
  const int width = image.Width(), height = image.Height();
  GrayImage means(width, height, kUnwritten), contrast(width, height, kUnwritten);
  WindowSums window(image, radius);
  for (int y = 0; y < height; ++y) {
    // Needed before the sums of each row are read, the first row included.
    window.MoveToNextRow();
    const float *sums = window.Sums(), *areas = window.Areas();
    const uint8_t* source = image.Row(y);
    uint8_t *mean = means.Row(y), *difference = contrast.Row(y);
    for (int x = 0; x < width; ++x) {
      // A sum of 1000 over 9 pixels gives 111; a pixel of 90 there has the contrast 21.
      const int rounded = static_cast<int>(sums[x] / areas[x] + 0.5f);
      mean[x] = static_cast<uint8_t>(rounded);
      difference[x] = static_cast<uint8_t>(std::abs(source[x] - rounded));
    }
  }
  return CompareWithSurroundings(image, means, contrast);
}

GrayImage Combined(const GrayImage& image) {
  const uint8_t global = Histogram(image);
  GrayImage result = LocalDeviationThreshold(image, 7, 0.5f);
  const uint8_t* source = image.Row(0);
  uint8_t* target = result.Row(0);
  const size_t count = image.Data().size();
  for (size_t i = 0; i < count; ++i) {
    // The target still holds the local result here and is overwritten in place. From 250 up a
    // pixel is light whatever the two thresholds say.
    target[i] = Binary((source[i] >= 250) | ((source[i] > global) & (target[i] != 0)));
  }
  return result;
}

KORVO_VECTORIZED GrayImage LocalDeviationThreshold(const GrayImage& image, int radius,
                                                   float factor) {
  const int width = image.Width(), height = image.Height();
  FloatImage means(width, height, kUnwritten), squares(width, height, kUnwritten);
  WindowSums window(image, radius);
  for (int y = 0; y < height; ++y) {
    window.MoveToNextRow();
    const float *sums = window.Sums(), *areas = window.Areas();
    const uint8_t* source = image.Row(y);
    float *mean = means.Row(y), *square = squares.Row(y);
    for (int x = 0; x < width; ++x) {
      const float p = source[x];
      mean[x] = sums[x] / areas[x];
      square[x] = std::abs(p * p - mean[x]);
    }
  }
  GrayImage result(width, height, kUnwritten);
  WindowSums deviations(squares, radius);
  for (int y = 0; y < height; ++y) {
    deviations.MoveToNextRow();
    const float *sums = deviations.Sums(), *areas = deviations.Areas(), *mean = means.Row(y);
    const uint8_t* source = image.Row(y);
    uint8_t* target = result.Row(y);
    for (int x = 0; x < width; ++x) {
      const float deviation = std::sqrt(sums[x] / areas[x]);
      // With a factor of 0.5 and a mean of 200, a deviation of 0 gives the threshold 100, one of
      // 64 gives 150 and one of 128 the mean itself.
      const float threshold = std::abs((deviation / 128 - 1) * factor + 1) * mean[x];
      target[x] = Binary(source[x] > threshold);
    }
  }
  return result;
}

KORVO_VECTORIZED GrayImage MidRangeThreshold(const GrayImage& image, int radius) {
  MinMaxFilter window(image, 2 * radius + 1);
  uint8_t *low = window.minimum.Row(0), *high = window.maximum.Row(0);
  const size_t count = image.Data().size();
  for (size_t i = 0; i < count; ++i) {
    // Both values are read before either is replaced, because the filter's two images are reused:
    // the minimum becomes the centre and the maximum the contrast. 40 and 201 become 120 and 161.
    const int minimum = low[i], maximum = high[i];
    low[i] = static_cast<uint8_t>((minimum + maximum) / 2);
    high[i] = static_cast<uint8_t>(maximum - minimum);
  }
  return CompareWithSurroundings(image, window.minimum, window.maximum);
}

}  // namespace korvo::scanner::GrayFilters
