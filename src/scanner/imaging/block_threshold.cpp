#include "scanner/imaging/block_threshold.h"

#include <algorithm>
#include <vector>

#include "common/vectorized.h"

namespace korvo::scanner::GrayFilters {
namespace {

constexpr int kBlock = 8;

struct Range {
  GrayImage darkest, lightest;  // one pixel for each block
};

KORVO_VECTORIZED void ColumnRange(const uint8_t* __restrict row, uint8_t* __restrict low,
                                  uint8_t* __restrict high, int width) {
  for (int x = 0; x < width; ++x) {
    low[x] = std::min(low[x], row[x]);
    high[x] = std::max(high[x], row[x]);
  }
}

Range BlockRange(const GrayImage& image) {
  const int columns = (image.Width() + kBlock - 1) / kBlock;
  const int rows = (image.Height() + kBlock - 1) / kBlock;
  Range range{{columns, rows}, {columns, rows}};
  std::vector<uint8_t> low(columns * kBlock), high(columns * kBlock);
  for (int row = 0; row < rows; ++row) {
    std::ranges::fill(low, 255);
    std::ranges::fill(high, 0);
    for (int y = row * kBlock; y < std::min((row + 1) * kBlock, image.Height()); ++y) {
      ColumnRange(image.Row(y), low.data(), high.data(), image.Width());
    }
    for (int column = 0; column < columns; ++column) {
      const int at = column * kBlock;
      range.darkest.Row(row)[column] = *std::min_element(&low[at], &low[at] + kBlock);
      range.lightest.Row(row)[column] = *std::max_element(&high[at], &high[at] + kBlock);
    }
  }
  return range;
}

// Each value becomes the least or greatest (as `better` says) of those up to `reach` away in its
// row and column.
template <typename Better>
GrayImage Spread(const GrayImage& image, int reach, Better better) {
  GrayImage across(image.Width(), image.Height()), result(image.Width(), image.Height());
  for (int y = 0; y < image.Height(); ++y) {
    const uint8_t* row = image.Row(y);
    for (int x = 0; x < image.Width(); ++x) {
      across.Row(y)[x] =
          better(row[x], better(row[std::max(x - reach, 0)],
                                row[std::min(x + reach, image.Width() - 1)]));
    }
  }
  for (int y = 0; y < image.Height(); ++y) {
    const uint8_t* above = across.Row(std::max(y - reach, 0));
    const uint8_t* below = across.Row(std::min(y + reach, image.Height() - 1));
    for (int x = 0; x < image.Width(); ++x) {
      result.Row(y)[x] = better(across.Row(y)[x], better(above[x], below[x]));
    }
  }
  return result;
}

bool HasContrast(int darkest, int lightest) {
  return lightest - darkest > std::max(16, lightest / 5);
}

// The threshold of each block: light pixels are above it.
GrayImage Thresholds(Range range) {
  constexpr auto kLess = [](uint8_t a, uint8_t b) { return std::min(a, b); };
  constexpr auto kGreater = [](uint8_t a, uint8_t b) { return std::max(a, b); };
  const int width = range.darkest.Width(), height = range.darkest.Height();
  GrayImage thresholds(width, height);
  std::vector<uint8_t> open(thresholds.Data().size(), 1);
  // With reaches of 1, 1, 2, 4, ... the windows double.
  for (int reach = 1, covered = 0; covered < std::max(width, height); covered += reach) {
    range.darkest = Spread(range.darkest, reach, kLess);
    range.lightest = Spread(range.lightest, reach, kGreater);
    bool anyOpen = false;
    for (size_t i = 0; i < open.size(); ++i) {
      if (!open[i]) continue;
      const int darkest = range.darkest.Data()[i], lightest = range.lightest.Data()[i];
      thresholds.Data()[i] = static_cast<uint8_t>((darkest + lightest) / 2);
      open[i] = !HasContrast(darkest, lightest);
      anyOpen |= open[i];
    }
    if (!anyOpen) break;
    if (covered > 0) reach *= 2;
  }
  return thresholds;
}

KORVO_VECTORIZED void Compare(const uint8_t* __restrict row, const uint8_t* __restrict thresholds,
                              uint8_t* __restrict result, int width) {
  for (int x = 0; x < width; ++x) result[x] = row[x] > thresholds[x] ? 255 : 0;
}

}  // namespace

GrayImage BlockThreshold(const GrayImage& image) {
  if (image.IsEmpty()) return {};
  const GrayImage thresholds = Thresholds(BlockRange(image));
  GrayImage result(image.Width(), image.Height());
  std::vector<uint8_t> line(thresholds.Width() * kBlock);
  for (int y = 0; y < image.Height(); ++y) {
    if (y % kBlock == 0) {
      const int row = y / kBlock;
      const uint8_t* rows[] = {thresholds.Row(std::max(row - 1, 0)), thresholds.Row(row),
                               thresholds.Row(std::min(row + 1, thresholds.Height() - 1))};
      for (int column = 0; column < thresholds.Width(); ++column) {
        const int left = std::max(column - 1, 0), right = std::min(column + 1, thresholds.Width() - 1);
        int sum = 0;
        for (const uint8_t* r : rows) sum += r[left] + r[column] + r[right];
        std::fill_n(&line[column * kBlock], kBlock, static_cast<uint8_t>(sum / 9));
      }
    }
    Compare(image.Row(y), line.data(), result.Row(y), image.Width());
  }
  return result;
}

}  // namespace korvo::scanner::GrayFilters
