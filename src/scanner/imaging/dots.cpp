#include "scanner/imaging/dots.h"

#include <algorithm>
#include <cstdlib>

#include "common/vectorized.h"
#include "scanner/imaging/gray_image_ops.h"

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

GrayImage MixDots(const GrayImage& image) { return GrayImageOps::BoxMean(image, 1); }

}  // namespace korvo::scanner
