/*
 * Checks that a list of pixels fills its rows, and mixes grey values at the image's edge, where
 * neighbours outside count as white.
 */
#include "scanner/imaging/gray_image.h"

#include <algorithm>
#include <cmath>

#include "common/numbers.h"

namespace korvo::scanner {
namespace {

int RowsOf(size_t count, int width) {
  // The width is tested first, as the remainder of a division by zero is undefined. No pixels make
  // zero rows.
  if (width <= 0 || count % width != 0) {
    throw ArgumentOutOfRangeException(std::to_string(count) + " pixels do not fill rows of " +
                                      std::to_string(width) + ".");
  }
  return static_cast<int>(count / width);
}

}  // namespace

GrayImage::GrayImage(const std::vector<uint8_t>& pixels, int width)
    : Raster(pixels, width, RowsOf(pixels.size(), width)) {}

float GrayImage::BilinearAtEdge(float x, float y) const {
  // A whole pixel outside, all neighbours are white. Written as a negation, it catches NaN, too.
  if (!(x > -1 && y > -1 && x < Width() && y < Height())) return 255;
  // Rounds down, for places may be negative: -0.25 lies between columns -1 and 0, so white and a
  // pixel of 55 give 105.
  const float left = std::floor(x), top = std::floor(y);
  const int column = static_cast<int>(left), row = static_cast<int>(top);
  const auto between = [&](int y) {
    return std::lerp<float>(GetPixel(column, y), GetPixel(column + 1, y), x - left);
  };
  return std::lerp(between(row), between(row + 1), y - top);
}

}  // namespace korvo::scanner
