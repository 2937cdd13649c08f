#include "scanner/imaging/min_max_filter.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "common/vectorized.h"

namespace korvo::scanner {
namespace {

struct Darker {
  static constexpr uint8_t kNeutral = 255;
  static uint8_t Of(uint8_t a, uint8_t b) { return a < b ? a : b; }
};
struct Lighter {
  static constexpr uint8_t kNeutral = 0;
  static uint8_t Of(uint8_t a, uint8_t b) { return a > b ? a : b; }
};

// `result` may be `a`: whatever is read lies at or behind what is written.
template <typename Pick>
void Combine(const uint8_t* a, const uint8_t* b, uint8_t* result, int count) {
#pragma GCC ivdep
  for (int i = 0; i < count; ++i) result[i] = Pick::Of(a[i], b[i]);
}

// Along each row: windows of 1, 2, 4 ... pixels, each made of two of half its width, and the last
// one of two that overlap.
template <typename Pick>
GrayImage FilterRows(const GrayImage& image, int radius) {
  const int width = image.Width(), window = 2 * radius + 1;
  GrayImage result(width, image.Height(), kUnwritten);
  std::vector<uint8_t> padded(width + 2 * radius, Pick::kNeutral);
  for (int y = 0; y < image.Height(); ++y) {
    std::memset(padded.data(), Pick::kNeutral, radius);
    std::memcpy(padded.data() + radius, image.Row(y), width);
    std::memset(padded.data() + radius + width, Pick::kNeutral, radius);
    int length = static_cast<int>(padded.size()), done = 1;
    for (; done * 2 <= window; done *= 2) {
      length -= done;
      Combine<Pick>(padded.data(), padded.data() + done, padded.data(), length);
    }
    Combine<Pick>(padded.data(), padded.data() + window - done, result.Row(y), width);
  }
  return result;
}

// Down the columns after van Herk, Gil and Werman: every window begins in one block of as many
// rows as it has and ends in the next, so it is the rest of the one and the start of the other.
template <typename Pick>
void FilterColumns(GrayImage& image, int radius) {
  const int width = image.Width(), height = image.Height(), window = 2 * radius + 1;
  GrayImage rests(width, window + 1, kUnwritten), result(width, height, kUnwritten);
  std::vector<uint8_t> start(width);
  for (int block = -radius; block + radius < height; block += window) {
    // Row i of `rests` holds rows block + i to the end of the block.
    std::memset(rests.Row(window), Pick::kNeutral, width);
    for (int i = window - 1; i >= 0; --i) {
      const int y = block + i;
      const bool inside = y >= 0 && y < height;
      Combine<Pick>(rests.Row(i + 1), inside ? image.Row(y) : rests.Row(i + 1), rests.Row(i),
                    width);
    }
    std::fill(start.begin(), start.end(), Pick::kNeutral);
    for (int i = 0; i < window && block + radius + i < height; ++i) {
      const int last = block + window + i - 1;
      if (i > 0 && last < height) Combine<Pick>(start.data(), image.Row(last), start.data(), width);
      Combine<Pick>(rests.Row(i), start.data(), result.Row(block + radius + i), width);
    }
  }
  image = std::move(result);
}

template <typename Pick>
GrayImage Filter(const GrayImage& image, int radius) {
  GrayImage result = FilterRows<Pick>(image, std::min(radius, image.Width()));
  FilterColumns<Pick>(result, std::min(radius, image.Height()));
  return result;
}

KORVO_VECTORIZED GrayImage FindMinimum(const GrayImage& image, int radius) {
  return Filter<Darker>(image, radius);
}

KORVO_VECTORIZED GrayImage FindMaximum(const GrayImage& image, int radius) {
  return Filter<Lighter>(image, radius);
}

}  // namespace

MinMaxFilter::MinMaxFilter(const GrayImage& image, int window) {
  const int radius = std::max(window, 1) / 2;
  minimum = FindMinimum(image, radius);
  maximum = FindMaximum(image, radius);
}

}  // namespace korvo::scanner
