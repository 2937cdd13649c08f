/*
 * Takes 48 by 48 samples of an image and compares each pixel with its right and its lower
 * neighbour, until too many differ both ways.
 */
#include "scanner/imaging/drawn_image.h"

#include <algorithm>
#include <array>
#include <cstdint>

namespace korvo::scanner {

bool MayBeDrawn(const GrayImage& image) {
  constexpr double kLeast = 0.7;  // by sharp; half of all photographs have less
  constexpr int kLines = 48;      // each way
  constexpr int kMostOthers = static_cast<int>((1 - kLeast) * kLines * kLines);
  const int lastX = image.Width() - 1, lastY = image.Height() - 1;
  if (lastX < 0 || lastY < 0) return false;
  int beside = 0, below = 0;
  for (int i = 0; i < kLines; ++i) {
    const uint8_t* row = image.Row(i * lastY / kLines);
    // Scattered, for a page may be ruled.
    const double first = (i * 40503u & 0xFFFF) / 65536.0;
    std::array<int, kLines> places;
    for (int k = 0; k < kLines; ++k) places[k] = static_cast<int>((k + first) * lastX / kLines);
    for (const int x : places) {
      // `first` is below 1, so places stay below lastX and a next pixel exists. In a single column
      // each pixel meets itself and counts as alike.
      beside += row[x] == row[x + (lastX > 0)];
      below += row[x] == row[x + (lastY > 0 ? image.Width() : 0)];
    }
    // Of 2304 samples, 691 may differ in the better direction. Misses never become fewer, so more
    // than that settles it early.
    if ((i + 1) * kLines - std::max(beside, below) > kMostOthers) return false;
  }
  return true;
}

}  // namespace korvo::scanner
