#pragma once

#include <cstdint>
#include <span>

#include "scanner/imaging/gray_image.h"

// From grey to dark (0) and light (255). A radius r stands for a window of 2r + 1 pixels, clipped
// to the image.
namespace korvo::scanner::GrayFilters {

// How dark and light are told in what the filters make.
constexpr uint8_t Binary(bool light) { return light ? 255 : 0; }

// The darker class of Otsu's method ends with this bin; 0 when fewer than two bins are filled.
int OtsuThresholdInt(std::span<const int32_t> histogram);
inline uint8_t OtsuThreshold(std::span<const int32_t> histogram) {
  return static_cast<uint8_t>(OtsuThresholdInt(histogram));
}
// The same for all pixels of an image.
uint8_t Histogram(const GrayImage& image);

// Dark up to and including the threshold.
GrayImage Binarize(const GrayImage& image, uint8_t threshold);
GrayImage BinarizeOtsu(const GrayImage& image);

// Compares each pixel with the mean of its window, lowered by about `factor` where it is dark.
GrayImage LocalMeanThreshold(const GrayImage& image, int radius, float factor);

}  // namespace korvo::scanner::GrayFilters
