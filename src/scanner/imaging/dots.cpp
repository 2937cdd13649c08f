#include "scanner/imaging/dots.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "common/vectorized.h"

namespace korvo::scanner {
namespace {

constexpr int kMiddle = 128;  // between black and white

// How many pixels of some rows are neither black nor white.
KORVO_VECTORIZED int64_t CountGreys(const GrayImage& image, int step) {
  constexpr int kFarFromBoth = 64;  // from the middle, at most
  int64_t greys = 0;
  for (int y = 0; y < image.Height(); y += step) {
    const uint8_t* row = image.Row(y);
    int count = 0;
    for (int x = 0; x < image.Width(); ++x) count += std::abs(row[x] - kMiddle) < kFarFromBoth;
    greys += count;
  }
  return greys;
}

struct Dots {
  int64_t dots = 0, edges = 0;
};

// A dot is unlike three of the four pixels around it. At straight edges there are none.
KORVO_VECTORIZED Dots CountDots(const GrayImage& image, int step) {
  Dots sum;
  for (int y = 1; y + 1 < image.Height(); y += step) {
    const uint8_t *above = image.Row(y - 1), *row = image.Row(y), *below = image.Row(y + 1);
    int dots = 0, edges = 0;
    for (int x = 1; x + 1 < image.Width(); ++x) {
      const int dark = row[x] < kMiddle;
      const int right = dark ^ (row[x + 1] < kMiddle), under = dark ^ (below[x] < kMiddle);
      const int unlike =
          right + under + (dark ^ (row[x - 1] < kMiddle)) + (dark ^ (above[x] < kMiddle));
      dots += unlike >= 3;
      edges += right | under;
    }
    sum.dots += dots;
    sum.edges += edges;
  }
  return sum;
}

// The mean of each pixel and those around it, beside which it weighs kOwn times as much in its row
// and in its column.
template <uint16_t kOwn>
KORVO_VECTORIZED void MixRow(const uint8_t* __restrict above, const uint8_t* __restrict row,
                             const uint8_t* __restrict below, uint16_t* __restrict sums,
                             uint8_t* __restrict mixed, int width) {
  constexpr uint16_t kAll = (kOwn + 2) * (kOwn + 2);
  for (int x = 0; x < width; ++x) {
    sums[x + 1] = static_cast<uint16_t>(above[x] + kOwn * row[x] + below[x]);
  }
  sums[0] = sums[1];
  sums[width + 1] = sums[width];
  for (int x = 0; x < width; ++x) {
    const auto sum = static_cast<uint16_t>(sums[x] + kOwn * sums[x + 1] + sums[x + 2] + kAll / 2);
    mixed[x] = static_cast<uint8_t>(sum / kAll);
  }
}

}  // namespace

bool HasDots(const GrayImage& image) {
  // A part of the rows tells enough.
  constexpr int kStep = 7;
  // Fewer greys come from storing black and white as a JPEG. Letters and bars have a dot for 12
  // edges at most.
  constexpr int kMostGreys = 50, kLeastDots = 10;
  const int64_t seen = int64_t{image.Width()} * image.Height() / kStep;
  const int64_t greys = CountGreys(image, kStep);
  if (greys > seen / kMostGreys) return false;
  // Fine modules look like dots, but a computer draws most of them grey.
  const Dots found = CountDots(image, kStep);
  return found.dots > greys && found.dots * kLeastDots > found.edges;
}

GrayImage MixDots(const GrayImage& image, Mix mix) {
  const int width = image.Width(), height = image.Height();
  GrayImage mixed(width, height, kUnwritten);
  // The picture goes on as it ends.
  std::vector<uint16_t> sums(width + 2);
  const auto mixRow = mix == Mix::kWell ? MixRow<2> : MixRow<7>;
  for (int y = 0; y < height; ++y) {
    mixRow(image.Row(std::max(y - 1, 0)), image.Row(y), image.Row(std::min(y + 1, height - 1)),
           sums.data(), mixed.Row(y), width);
  }
  return mixed;
}

}  // namespace korvo::scanner
