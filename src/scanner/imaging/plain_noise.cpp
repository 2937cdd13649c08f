#include "scanner/imaging/plain_noise.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdlib>
#include <numeric>
#include <vector>

#include "common/vectorized.h"

namespace korvo::scanner {
namespace {

constexpr int kBlock = 8;  // pixels a side

// How much some pixels differ from those beside them, and from those below.
struct Steps {
  int most = 0;
  double across = 0, down = 0;  // squared
};

// Adds each pixel of a row to the sum of its column, too. No image is so wide that the squares
// don't fit.
KORVO_VECTORIZED void MeasureRow(const uint8_t* __restrict row, int width,
                                 uint16_t* __restrict sums, int count, Steps& steps) {
  const uint8_t* __restrict below = row + width;
  int most = 0, across = 0, down = 0;
  for (int x = 0; x < count; ++x) {
    const int step = std::abs(row[x + 1] - row[x]), fall = below[x] - row[x];
    most = std::max(most, step);
    across += step * step;
    down += fall * fall;
    sums[x] = static_cast<uint16_t>(sums[x] + row[x]);
  }
  steps.most = std::max(steps.most, most);
  steps.across += across;
  steps.down += down;
}

}  // namespace

bool IsPlainNoise(const GrayImage& image, bool isCopy) {
  constexpr int kLeastPixels = 20'000;
  constexpr int kApart = 2, kFewest = 2 * kApart + 1;  // blocks
  // In standard deviations of the noise. How far a block may be from the mean of two others, two
  // blocks away because an edge may cross the next one: the faintest symbols that anybody reads
  // have 5, and 7 in a smaller copy. And the greatest difference between neighbours: single pixels
  // of black and white have less, and what stands out has more.
  constexpr double kMostBend = 5, kLeastStep = 4.5, kMostStep = 9;
  // How much more or less pixels may differ from those below them: noise has no direction.
  constexpr double kMostDirected = 0.05;
  const int columns = (image.Width() - 1) / kBlock, rows = (image.Height() - 1) / kBlock;
  if (std::min(columns, rows) < kFewest) return false;
  if (!isCopy && image.Data().size() < kLeastPixels) return false;
  IntImage blocks(columns, rows, kUnwritten);
  std::vector<uint16_t> sums(columns * kBlock);
  Steps all;
  for (int y = 0; y < rows; ++y) {
    Steps steps;
    std::ranges::fill(sums, 0);
    for (int i = 0; i < kBlock; ++i) {
      MeasureRow(image.Row(y * kBlock + i), image.Width(), sums.data(), columns * kBlock, steps);
    }
    int32_t* row = blocks.Row(y);
    for (int x = 0; x < columns; ++x) {
      row[x] = std::reduce(&sums[x * kBlock], &sums[x * kBlock] + kBlock, 0);
    }
    // Light may fall off evenly.
    int64_t bend = 0;
    const auto measure = [&](const int32_t* block, ptrdiff_t way) {
      bend = std::max<int64_t>(bend, std::abs(block[0] - 2 * block[-way] + block[-2 * way]));
    };
    for (int x = 2 * kApart; x < columns; ++x) measure(row + x, kApart);
    for (int x = 0; x < columns && y >= 2 * kApart; ++x) measure(row + x, kApart * columns);
    // Pixels that know nothing of each other differ by twice their variance, squared.
    const double variance = steps.across / (2.0 * columns * kBlock * kBlock);
    const double varianceOfBends = 6 * kBlock * kBlock * variance;
    if (static_cast<double>(bend * bend) > kMostBend * kMostBend * varianceOfBends) return false;
    all = {std::max(all.most, steps.most), all.across + steps.across, all.down + steps.down};
  }
  const double deviation = std::sqrt(all.across / (2.0 * columns * rows * kBlock * kBlock));
  return all.most >= kLeastStep * deviation && all.most <= kMostStep * deviation &&
         std::abs(all.across - all.down) <= kMostDirected * all.across;
}

}  // namespace korvo::scanner
