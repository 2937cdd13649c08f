/*
 * Makes an image binary row by row, with a threshold for each pixel from the mean of its window
 * and from how far the pixel is from that mean.
 */
#include "scanner/imaging/gray_filters.h"

#include <cmath>

#include "common/vectorized.h"
#include "scanner/imaging/window_sums.h"

namespace korvo::scanner::GrayFilters {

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
      // With a mean of 100 and a factor of 0.2, a pixel of 100 faces 80.5 and turns light; one of
      // 70 faces about 78.4 and turns dark.
      const float threshold = mean * std::abs(weight * factor + 1) + 0.5f;
      // Pure white and black keep their side whatever the threshold: with a factor of 0, white on
      // white would face 255.5.
      target[x] = Binary((source[x] == 255) | ((source[x] != 0) & (p > threshold)));
    }
  }
  return result;
}

}  // namespace korvo::scanner::GrayFilters
