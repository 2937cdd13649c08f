#pragma once

#include <cstdint>

#include "scanner/imaging/gray_image.h"

// From grey to dark (0) and light (255). A radius r stands for a window of 2r + 1 pixels, clipped
// to the image.
namespace korvo::scanner::GrayFilters {

// How dark and light are told in what the filters make.
constexpr uint8_t Binary(bool light) { return light ? 255 : 0; }

// Compares each pixel with the mean of its window, lowered by about `factor` where it is dark.
GrayImage LocalMeanThreshold(const GrayImage& image, int radius, float factor);

}  // namespace korvo::scanner::GrayFilters
