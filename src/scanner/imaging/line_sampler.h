#pragma once

#include <cstdint>
#include <span>

#include "common/geometry.h"
#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// Adds the grey values on the way from `from` to `to`, both included, in equal steps: 256 for each
// level of grey, so that places between pixels are told apart, too. Outside the image all is white.
void AddSamples(const GrayImage& image, BasicPoint<double> from, BasicPoint<double> to,
                std::span<int32_t> sums);

}  // namespace korvo::scanner
