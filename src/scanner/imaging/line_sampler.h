#pragma once

#include <cstdint>
#include <span>

#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/vectors.h"

namespace korvo::scanner {

// The grey value, 65536 for each level, between a pixel, the one beside it and those below, `a` and
// `b` 256th of the way to them.
inline int BetweenPixels(const uint8_t* p, int width, int a, int b) {
  const int upper = 256 * p[0] + (p[1] - p[0]) * a;
  const int lower = 256 * p[width] + (p[width + 1] - p[width]) * a;
  return 256 * upper + (lower - upper) * b;
}

// Adds the grey values on the way from `from` to `to`, both included, in equal steps: 256 for each
// level of grey, so that places between pixels are told apart, too. Outside the image all is white.
void AddSamples(const GrayImage& image, PointD from, PointD to, std::span<int32_t> sums);

// How often the grey of such a line turns from darker to lighter or back.
int CountTurns(std::span<const int32_t> line);

}  // namespace korvo::scanner
