#include "scanner/imaging/line_sampler.h"

#include <algorithm>
#include <cmath>

namespace korvo::scanner {
namespace {

constexpr double kOne = 65536;  // a pixel, in the loop's whole numbers

// No line that matters begins farther out.
int64_t ToFixed(double coordinate) {
  return std::llround(std::clamp(coordinate, -1e6, 1e6) * kOne);
}

}  // namespace

void AddSamples(const GrayImage& image, PointD from, PointD to, std::span<int32_t> sums) {
  const auto steps = static_cast<double>(std::max<size_t>(sums.size(), 2) - 1);
  int64_t x = ToFixed(ToMiddles(from.x)), y = ToFixed(ToMiddles(from.y));
  const int64_t dx = std::llround((ToFixed(ToMiddles(to.x)) - x) / steps);
  const int64_t dy = std::llround((ToFixed(ToMiddles(to.y)) - y) / steps);
  const auto lastX = static_cast<uint64_t>(std::max(image.Width() - 1, 0));
  const auto lastY = static_cast<uint64_t>(std::max(image.Height() - 1, 0));
  const int width = image.Width();
  const uint8_t* pixels = image.Data().data();
  const auto isInside = [&](int64_t column, int64_t row) {
    return static_cast<uint64_t>(column) < lastX && static_cast<uint64_t>(row) < lastY;
  };
  const auto count = static_cast<int64_t>(sums.size());
  if (isInside(x >> 16, y >> 16) && isInside((x + count * dx) >> 16, (y + count * dy) >> 16)) {
    for (int32_t& sum : sums) {
      const uint8_t* p = pixels + (y >> 16) * width + (x >> 16);
      sum += BetweenPixels(p, width, (x >> 8) & 255, (y >> 8) & 255) >> 8;
      x += dx;
      y += dy;
    }
    return;
  }
  for (int32_t& sum : sums) {
    const int64_t column = x >> 16, row = y >> 16;
    const int a = (x >> 8) & 255, b = (y >> 8) & 255;
    if (isInside(column, row)) {
      sum += BetweenPixels(pixels + row * width + column, width, a, b) >> 8;
    } else {
      const int i = static_cast<int>(column), j = static_cast<int>(row);
      const uint8_t around[] = {image.GetPixel(i, j), image.GetPixel(i + 1, j),
                                image.GetPixel(i, j + 1), image.GetPixel(i + 1, j + 1)};
      sum += BetweenPixels(around, 2, a, b) >> 8;
    }
    x += dx;
    y += dy;
  }
}

}  // namespace korvo::scanner
