#include "scanner/imaging/line_sampler.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "common/vectorized.h"

namespace korvo::scanner {
namespace {

constexpr double kOne = 65536;          // a pixel, in the loop's whole numbers
constexpr int64_t kMostPixels = 65536;  // of a side, for coordinates in 32 bits

// No line that matters begins farther out.
int64_t ToFixed(double coordinate) {
  return std::llround(std::clamp(coordinate, -1e6, 1e6) * kOne);
}

// What is between pixels, so many parts of 256 behind the first of each two.
int Mix(int upperLeft, int upperRight, int lowerLeft, int lowerRight, int across, int down) {
  const int above = 256 * upperLeft + (upperRight - upperLeft) * across;
  const int below = 256 * lowerLeft + (lowerRight - lowerLeft) * across;
  return (256 * above + (below - above) * down) >> 8;
}

// AddSamples for a line that lies within the image, its coordinates as ToFixed gives them. Fetching
// pixels first and mixing them afterwards lets the compiler mix many at once.
KORVO_VECTORIZED void AddInside(const GrayImage& image, uint32_t x, uint32_t y, uint32_t dx,
                                uint32_t dy, std::span<int32_t> sums) {
  const uint32_t width = image.Width();
  const uint8_t* pixels = image.Data().data();
  InBlocks(sums.size(), [&](size_t first, auto count) {
    uint32_t places[kVectorizedBlock];
    uint16_t upper[kVectorizedBlock], lower[kVectorizedBlock];  // two pixels each, the left one low
    for (uint32_t i = 0; i < count; ++i) {
      places[i] = ((y + i * dy) >> 16) * width + ((x + i * dx) >> 16);
    }
    for (uint32_t i = 0; i < count; ++i) {
      std::memcpy(&upper[i], pixels + places[i], 2);
      std::memcpy(&lower[i], pixels + places[i] + width, 2);
    }
    int32_t* sum = &sums[first];
    for (uint32_t i = 0; i < count; ++i) {
      sum[i] += Mix(upper[i] & 255, upper[i] >> 8, lower[i] & 255, lower[i] >> 8,
                    ((x + i * dx) >> 8) & 255, ((y + i * dy) >> 8) & 255);
    }
    x += static_cast<uint32_t>(count) * dx;
    y += static_cast<uint32_t>(count) * dy;
  });
}

// The same for a line along a row, from pixel to pixel.
KORVO_VECTORIZED void AddRow(const GrayImage& image, uint32_t x, uint32_t y,
                             std::span<int32_t> sums) {
  const uint8_t* row = image.Row(static_cast<int>(y >> 16)) + (x >> 16);
  const int across = (x >> 8) & 255, down = (y >> 8) & 255;
  InBlocks(sums.size(), [&](size_t first, auto count) {
    const uint8_t *upper = row + first, *lower = upper + image.Width();
    int32_t mixed[kVectorizedBlock];
    for (uint32_t i = 0; i < count; ++i) {
      mixed[i] = Mix(upper[i], upper[i + 1], lower[i], lower[i + 1], across, down);
    }
    int32_t* sum = &sums[first];
    for (uint32_t i = 0; i < count; ++i) sum[i] += mixed[i];
  });
}

// The same for any line.
void AddAnywhere(const GrayImage& image, int64_t x, int64_t y, int64_t dx, int64_t dy,
                 std::span<int32_t> sums) {
  for (int32_t& sum : sums) {
    const int i = static_cast<int>(x >> 16), j = static_cast<int>(y >> 16);
    const uint8_t around[] = {image.GetPixel(i, j), image.GetPixel(i + 1, j),
                              image.GetPixel(i, j + 1), image.GetPixel(i + 1, j + 1)};
    sum += BetweenPixels(around, 2, (x >> 8) & 255, (y >> 8) & 255) >> 8;
    x += dx;
    y += dy;
  }
}

// The first of so many steps from `start` on that comes to 0 or more, but less than `end`, and the
// one behind the last.
std::pair<int64_t, int64_t> StepsBelow(int64_t end, int64_t start, int64_t step, int64_t count) {
  if (step < 0) return StepsBelow(end, end - 1 - start, -step, count);
  if (step == 0) return {0, start >= 0 && start < end ? count : 0};
  const int64_t first = start < 0 ? (step - 1 - start) / step : 0;
  const int64_t behind = start < end ? (end - 1 - start) / step + 1 : 0;
  return {std::min(first, count), std::min(behind, count)};
}

}  // namespace

void AddSamples(const GrayImage& image, PointD from, PointD to, std::span<int32_t> sums) {
  const auto steps = static_cast<double>(std::max<size_t>(sums.size(), 2) - 1);
  const int64_t x = ToFixed(ToMiddles(from.x)), y = ToFixed(ToMiddles(from.y));
  const int64_t dx = std::llround((ToFixed(ToMiddles(to.x)) - x) / steps);
  const int64_t dy = std::llround((ToFixed(ToMiddles(to.y)) - y) / steps);
  const int64_t lastX = std::max(image.Width() - 1, 0), lastY = std::max(image.Height() - 1, 0);
  const auto count = static_cast<int64_t>(sums.size());
  const auto isInside = [&](int64_t step) {
    const int64_t atX = x + step * dx, atY = y + step * dy;
    return atX >= 0 && atY >= 0 && atX < lastX << 16 && atY < lastY << 16;
  };
  int64_t begin = 0, end = count;
  if (!isInside(0) || !isInside(count - 1)) {  // hardly ever
    const auto [beginX, endX] = StepsBelow(lastX << 16, x, dx, count);
    const auto [beginY, endY] = StepsBelow(lastY << 16, y, dy, count);
    begin = std::max(beginX, beginY), end = std::min(endX, endY);
  }
  if (begin >= end || std::max(lastX, lastY) >= kMostPixels) begin = end = count;
  AddAnywhere(image, x, y, dx, dy, sums.first(begin));
  const std::span<int32_t> inside = sums.subspan(begin, end - begin);
  if (dx == kOne && dy == 0 && !inside.empty()) {
    AddRow(image, x + begin * dx, y, inside);
  } else {
    AddInside(image, x + begin * dx, y + begin * dy, dx, dy, inside);
  }
  AddAnywhere(image, x + end * dx, y + end * dy, dx, dy, sums.subspan(end));
}

int CountTurns(std::span<const int32_t> line) {
  constexpr int kLeastChange = 8 * 256;  // as AddSamples counts them
  int turns = 0;
  bool getsDarker = false;
  int32_t farthest = line[0];
  for (const int32_t grey : line) {
    farthest = getsDarker ? std::min(farthest, grey) : std::max(farthest, grey);
    if (std::abs(farthest - grey) < kLeastChange) continue;
    ++turns;
    farthest = grey;
    getsDarker = !getsDarker;
  }
  return turns;
}

}  // namespace korvo::scanner
