/*
 * Convolves an image with a kernel that answers only to local differences, subtracts that answer
 * and stretches the contrast of the result. A separate test on the histogram tells whether the
 * pixels spread over enough values: it merges neighbouring bins and measures how many pixels crowd
 * into the full ones.
 */
#include "extras/scanner/background_filter.h"

#include <algorithm>
#include <numeric>

#include "common/numbers.h"
#include "extras/scanner/more_gray_image_ops.h"

namespace korvo::scanner {
namespace BackgroundFilter {

ShortImage Convolve(const ShortImage& image, const ConvolutionKernel& kernel, int16_t border) {
  const int width = image.Width(), height = image.Height();
  const int left = kernel.width / 2, top = kernel.height / 2;
  // The margin lets the kernel reach past the image without range checks. The image lies `left`
  // and `top` cells in, so the kernel's middle cell meets the pixel being computed.
  ShortImage padded(width + kernel.width, height + kernel.height, border);
  for (int y = 0; y < height; ++y) std::copy_n(image.Row(y), width, padded.Row(y + top) + left);

  ShortImage result(width, height);
  std::vector<int32_t> sums(width);
  for (int y = 0; y < height; ++y) {
    std::fill(sums.begin(), sums.end(), 0);
    for (int row = 0; row < kernel.height; ++row) {
      for (int column = 0; column < kernel.width; ++column) {
        const int32_t weight = At(kernel.values, row * kernel.width + column);
        const int16_t* source = padded.Row(y + row) + column;
        for (int x = 0; x < width; ++x) sums[x] += weight * source[x];
      }
    }
    int16_t* target = result.Row(y);
    for (int x = 0; x < width; ++x) {
      const float value = static_cast<float>(sums[x]) * kernel.scale + 0.5f;
      // Clamping comes before the cast, as converting a float outside the range of int16_t is
      // undefined.
      target[x] = static_cast<int16_t>(std::min(std::max(value, -32768.0f), 32767.0f));
    }
  }
  return result;
}

GrayImage SubtractBackground(const GrayImage& image) {
  // The weights add up to 0, so a flat area gives 0, while a single pixel of 0 among neighbours of
  // 255 gives 12 * 255 * 0.5 = 1530.
  static const ConvolutionKernel kEdges{3, 3, {1, 2, 1, 2, -12, 2, 1, 2, 1}, 0.5f};
  if (image.IsEmpty()) return image;
  ShortImage values(image);
  const ShortImage edges = GrayImageOps::NormalizeShort(Convolve(values, kEdges, 255));
  std::transform(values.Data().begin(), values.Data().end(), edges.Data().begin(),
                 values.Data().begin(), [](int a, int b) { return static_cast<int16_t>(a - b); });
  return GrayImageOps::ContrastStretch(
      GrayImageOps::ShortToGray(GrayImageOps::NormalizeShort(values)), 0.03f);
}

bool HasSpreadHistogram(const GrayImage& image) {
  // A pair of bins counts as full from 0.05 * 2, a tenth of all pixels, and at most 45 percent may
  // lie in such pairs.
  return HistogramQuantizer::HeavyBinShare(GrayImageOps::Histogram(image), 1, 0.05f) <= 0.45f;
}

}  // namespace BackgroundFilter

namespace HistogramQuantizer {

std::vector<int32_t> Quantize(std::span<const int32_t> histogram, int power) {
  // The size is rounded up: 5 bins with power 1 become 3, the last holding just one.
  std::vector<int32_t> coarse((histogram.size() + (size_t{1} << power) - 1) >> power);
  for (size_t i = 0; i < histogram.size(); ++i) coarse[i >> power] += histogram[i];
  return coarse;
}

float HeavyBinShare(std::span<const int32_t> histogram, int power, float fraction) {
  const double total = std::accumulate(histogram.begin(), histogram.end(), 0.0);
  const double heavy = total * fraction * (1 << power);
  double sum = 0;
  for (const int32_t count : Quantize(histogram, power)) {
    if (count >= heavy) sum += count;
  }
  return total > 0 ? static_cast<float>(sum / total) : 0;
}

}  // namespace HistogramQuantizer
}  // namespace korvo::scanner
