#include "scanner/imaging/line_sampler.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "common/vectorized.h"

namespace korvo::scanner {
namespace {

constexpr double kOne = 65536;           // a pixel, in the loop's whole numbers
constexpr uint64_t kMostPixels = 65536;  // of a side, for coordinates in 32 bits

// No line that matters begins farther out.
int64_t ToFixed(double coordinate) {
  return std::llround(std::clamp(coordinate, -1e6, 1e6) * kOne);
}

// AddSamples for a line that lies within the image, its coordinates as ToFixed gives them. Fetching
// pixels first and mixing them afterwards lets the compiler mix many at once.
KORVO_VECTORIZED void AddInside(const GrayImage& image, uint32_t x, uint32_t y, uint32_t dx,
                                uint32_t dy, std::span<int32_t> sums) {
  constexpr size_t kBlock = 64;
  const uint32_t width = image.Width();
  const uint8_t* pixels = image.Data().data();
  for (size_t first = 0; first < sums.size(); first += kBlock) {
    const uint32_t count = std::min(kBlock, sums.size() - first);
    uint32_t places[kBlock];
    uint16_t upper[kBlock], lower[kBlock];  // two pixels each, the left one in the lower half
    for (uint32_t i = 0; i < count; ++i) {
      places[i] = ((y + i * dy) >> 16) * width + ((x + i * dx) >> 16);
    }
    for (uint32_t i = 0; i < count; ++i) {
      std::memcpy(&upper[i], pixels + places[i], 2);
      std::memcpy(&lower[i], pixels + places[i] + width, 2);
    }
    int32_t* sum = &sums[first];
    for (uint32_t i = 0; i < count; ++i) {
      const int a = ((x + i * dx) >> 8) & 255, b = ((y + i * dy) >> 8) & 255;
      const int above = 256 * (upper[i] & 255) + ((upper[i] >> 8) - (upper[i] & 255)) * a;
      const int below = 256 * (lower[i] & 255) + ((lower[i] >> 8) - (lower[i] & 255)) * a;
      sum[i] += (256 * above + (below - above) * b) >> 8;
    }
    x += count * dx;
    y += count * dy;
  }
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
  const bool isLarge = std::max(lastX, lastY) >= kMostPixels;
  if (!isLarge && isInside(x >> 16, y >> 16) &&
      isInside((x + count * dx) >> 16, (y + count * dy) >> 16)) {
    return AddInside(image, x, y, dx, dy, sums);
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
