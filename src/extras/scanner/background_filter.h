#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// Weights for a pixel and its neighbours, row by row; the sum is multiplied by `scale`.
struct ConvolutionKernel {
  int width, height;
  std::vector<int32_t> values;
  float scale;
};

// Takes the slow changes of the paper out of an image.
namespace BackgroundFilter {

// Outside the image all pixels are `border`.
ShortImage Convolve(const ShortImage& image, const ConvolutionKernel& kernel, int16_t border);
GrayImage SubtractBackground(const GrayImage& image);
// Whether the pixels have many different values, so that it is worth it.
bool HasSpreadHistogram(const GrayImage& image);

}  // namespace BackgroundFilter

namespace HistogramQuantizer {

// Puts 2^power neighbouring bins into one.
std::vector<int32_t> Quantize(std::span<const int32_t> histogram, int power);
// The share of all pixels that lies in coarse bins that are at least `fraction` full for each of
// the bins they hold.
float HeavyBinShare(std::span<const int32_t> histogram, int power, float fraction);

}  // namespace HistogramQuantizer
}  // namespace korvo::scanner
