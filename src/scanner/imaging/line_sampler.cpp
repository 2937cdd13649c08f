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

void AddSamples(const GrayImage& image, BasicPoint<double> from, BasicPoint<double> to,
                std::span<int32_t> sums) {
  const auto steps = static_cast<double>(std::max<size_t>(sums.size(), 2) - 1);
  int64_t x = ToFixed(from.x), y = ToFixed(from.y);
  const int64_t dx = std::llround((ToFixed(to.x) - x) / steps);
  const int64_t dy = std::llround((ToFixed(to.y) - y) / steps);
  const auto lastX = static_cast<uint64_t>(std::max(image.Width() - 1, 0));
  const auto lastY = static_cast<uint64_t>(std::max(image.Height() - 1, 0));
  const int width = image.Width();
  const uint8_t* pixels = image.Data().data();
  for (int32_t& sum : sums) {
    const int64_t column = x >> 16, row = y >> 16;
    const int a = (x >> 8) & 255, b = (y >> 8) & 255;
    if (static_cast<uint64_t>(column) < lastX && static_cast<uint64_t>(row) < lastY) {
      const uint8_t* p = pixels + row * width + column;
      const int upper = p[0] * (256 - a) + p[1] * a;
      const int lower = p[width] * (256 - a) + p[width + 1] * a;
      sum += (upper * (256 - b) + lower * b) >> 8;
    } else {
      const int i = static_cast<int>(column), j = static_cast<int>(row);
      const int upper = image.GetPixel(i, j) * (256 - a) + image.GetPixel(i + 1, j) * a;
      const int lower = image.GetPixel(i, j + 1) * (256 - a) + image.GetPixel(i + 1, j + 1) * a;
      sum += (upper * (256 - b) + lower * b) >> 8;
    }
    x += dx;
    y += dy;
  }
}

}  // namespace korvo::scanner
