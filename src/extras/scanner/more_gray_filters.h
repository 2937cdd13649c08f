#pragma once

#include <cstdint>
#include <span>

#include "scanner/imaging/gray_filters.h"

// Further ways from grey to dark (0) and light (255).
namespace korvo::scanner::GrayFilters {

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

// Compares each pixel with the middle between the darkest and lightest around it, where the
// contrast is high, and with the whole image elsewhere.
GrayImage MidRangeThreshold(const GrayImage& image, int radius);
// The same with the mean of the window.
GrayImage AdaptiveThreshold(const GrayImage& image, int radius);

// Compares each pixel with the mean of its window, lowered by `factor` where the window is flat.
GrayImage LocalDeviationThreshold(const GrayImage& image, int radius, float factor);
// Dark where either the global or the local deviation threshold says so.
GrayImage Combined(const GrayImage& image);

}  // namespace korvo::scanner::GrayFilters
