/*
 * Counts grey values and finds the bin that best splits them in two. CountGrays adds to the counts
 * it is given, so a caller starts from a zeroed table and can feed it row by row before it asks
 * OtsuBin.
 */
#include "extras/scanner/histogram.h"

#include <cstring>

namespace korvo::scanner {

void CountGrays(std::span<const uint8_t> pixels, GrayHistogram& histogram) {
  // Four tables, because a count that has just been written is slow to read: white paper has long
  // runs of one value.
  if (pixels.size() < 1024) {
    for (const uint8_t pixel : pixels) ++histogram[pixel];
    return;
  }
  std::array<std::array<uint32_t, 256>, 4> counts{};
  size_t i = 0;
  for (; i + 8 <= pixels.size(); i += 8) {
    uint64_t eight;
    // The copy works at any alignment, and byte order doesn't matter, because the four tables are
    // added up in the end.
    std::memcpy(&eight, &pixels[i], 8);
    ++counts[0][eight & 255];
    ++counts[1][eight >> 8 & 255];
    ++counts[2][eight >> 16 & 255];
    ++counts[3][eight >> 24 & 255];
    ++counts[0][eight >> 32 & 255];
    ++counts[1][eight >> 40 & 255];
    ++counts[2][eight >> 48 & 255];
    ++counts[3][eight >> 56];
  }
  for (; i < pixels.size(); ++i) ++counts[0][pixels[i]];
  for (int value = 0; value < 256; ++value) {
    histogram[value] += counts[0][value] + counts[1][value] + counts[2][value] + counts[3][value];
  }
}

std::optional<int> OtsuBin(std::span<const int32_t> histogram) {
  double count = 0, sum = 0;
  for (size_t i = 0; i < histogram.size(); ++i) {
    count += histogram[i];
    sum += static_cast<double>(i) * histogram[i];
  }
  std::optional<int> best;
  double bestVariance = 0, darkCount = 0, darkSum = 0;
  for (size_t i = 0; i < histogram.size(); ++i) {
    darkCount += histogram[i];
    darkSum += static_cast<double>(i) * histogram[i];
    if (darkCount == 0) continue;
    const double lightCount = count - darkCount;
    if (lightCount <= 0) break;
    const double distance = darkSum / darkCount - (sum - darkSum) / lightCount;
    const double variance = darkCount * lightCount * distance * distance;
    // Counts of 3 at 20 and 1 at 200 give 3 * 1 * 180 * 180 = 97,200 at bin 20. Bins 21 to 199
    // only equal that, so the lowest is kept; at 200 nothing lighter is left and the loop ends.
    if (variance > bestVariance) {
      bestVariance = variance;
      best = static_cast<int>(i);
    }
  }
  return best;
}

}  // namespace korvo::scanner
