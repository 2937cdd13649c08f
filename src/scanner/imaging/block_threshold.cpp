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

struct Least {
  uint8_t operator()(uint8_t a, uint8_t b) const { return std::min(a, b); }
};
struct Greatest {
  uint8_t operator()(uint8_t a, uint8_t b) const { return std::max(a, b); }
};

template <typename Better>
void Combine(const uint8_t* __restrict a, const uint8_t* __restrict b, const uint8_t* __restrict c,
             uint8_t* __restrict result, int count) {
  for (int i = 0; i < count; ++i) result[i] = Better()(a[i], Better()(b[i], c[i]));
}

// Each value becomes the better of itself and those `reach` away, left, right, above and below.
template <typename Better>
GrayImage Spread(const GrayImage& image, int reach) {
  const int width = image.Width(), height = image.Height();
  GrayImage across(width, height), result(width, height);
  std::vector<uint8_t> row(width + 2 * reach);
  for (int y = 0; y < height; ++y) {
    const uint8_t* source = image.Row(y);
    std::fill_n(row.data(), reach, source[0]);
    std::copy_n(source, width, row.data() + reach);
    std::fill_n(row.data() + reach + width, reach, source[width - 1]);
    Combine<Better>(row.data(), row.data() + reach, row.data() + 2 * reach, across.Row(y), width);
  }
  for (int y = 0; y < height; ++y) {
    Combine<Better>(across.Row(std::max(y - reach, 0)), across.Row(y),
                    across.Row(std::min(y + reach, height - 1)), result.Row(y), width);
  }
  return result;
}

// Whether the dark and light pixels of a window are different things: it is not plain paper, and
// not the slope of an edge whose ends the window around it sees.
bool HasContrast(int darkest, int lightest, int contrastAround) {
  const int contrast = lightest - darkest;
  return contrast > std::max(16, lightest / 5) && 10 * contrast > 3 * contrastAround;
}

// The threshold of each block: light pixels are above it.
GrayImage Thresholds(Range range, float level) {
  const auto widen = [&](const Range& from, int reach) {
    return Range{Spread<Least>(from.darkest, reach), Spread<Greatest>(from.lightest, reach)};
  };
  GrayImage thresholds(range.darkest.Width(), range.darkest.Height());
  const int longer = std::max(thresholds.Width(), thresholds.Height());
  std::vector<uint8_t> open(thresholds.Data().size(), 1);
  range = widen(range, 1);
  // Windows of 3, 5, 9, 17, ... blocks.
  for (int reach = 1, anyOpen = true; anyOpen; reach *= 2) {
    Range around = widen(range, reach);
    anyOpen = false;
    for (size_t i = 0; i < open.size(); ++i) {
      if (!open[i]) continue;
      const int darkest = range.darkest.Data()[i], lightest = range.lightest.Data()[i];
      thresholds.Data()[i] = static_cast<uint8_t>(darkest + level * (lightest - darkest));
      open[i] =
          reach < longer &&
          !HasContrast(darkest, lightest, around.lightest.Data()[i] - around.darkest.Data()[i]);
      anyOpen |= open[i];
    }
    range = std::move(around);
  }
  return thresholds;
}

// From the middle of one block to that of the next, in steps of a pixel.
constexpr int Ahead(int pixel) { return 2 * pixel + 1; }
constexpr int kWhole = 2 * kBlock;

// Between two rows of thresholds, 16 times as large.
KORVO_VECTORIZED void Mix(const uint8_t* __restrict above, const uint8_t* __restrict below,
                          int ahead, uint16_t* __restrict result, int count) {
  for (int i = 0; i < count; ++i) {
    result[i] = static_cast<uint16_t>(above[i] * (kWhole - ahead) + below[i] * ahead);
  }
}

// `thresholds` has one value for each middle of a block, beginning with one left of the row.
KORVO_VECTORIZED void CompareRow(const uint8_t* __restrict row,
                                 const uint16_t* __restrict thresholds, uint8_t* __restrict result,
                                 int blocks) {
  // Both sides 256 times as large, which 16 bits hold.
  for (int block = 0; block < blocks; ++block) {
    const uint16_t from = thresholds[block], to = thresholds[block + 1];
    const uint8_t* pixels = row + block * kBlock;
    uint8_t* target = result + block * kBlock;
    for (int i = 0; i < kBlock; ++i) {
      const uint16_t ahead = static_cast<uint16_t>(Ahead(i));
      const uint16_t threshold = static_cast<uint16_t>(from * (kWhole - ahead) + to * ahead);
      const uint16_t pixel = static_cast<uint16_t>(pixels[i] << 8);
      target[i] = pixel > threshold ? 255 : 0;
    }
  }
}

// One more on each side, so that every pixel lies between four middles.
GrayImage Surround(const GrayImage& thresholds) {
  const int width = thresholds.Width(), height = thresholds.Height();
  GrayImage result(width + 2, height + 2);
  for (int y = 0; y < height + 2; ++y) {
    const uint8_t* row = thresholds.Row(std::clamp(y - 1, 0, height - 1));
    uint8_t* target = result.Row(y);
    std::copy_n(row, width, target + 1);
    target[0] = row[0];
    target[width + 1] = row[width - 1];
  }
  return result;
}

}  // namespace

GrayImage BlockThreshold(const GrayImage& image, float level) {
  if (image.IsEmpty()) return {};
  const GrayImage thresholds = Surround(Thresholds(BlockRange(image), level));
  const int width = image.Width(), blocks = (width + kBlock - 1) / kBlock + 1;
  GrayImage result(width, image.Height());
  std::vector<uint16_t> mixed(thresholds.Width());
  // Blocks are shifted by half a block against the pixels here, and the last one is incomplete.
  std::vector<uint8_t> source(blocks * kBlock), target(blocks * kBlock);
  for (int y = 0; y < image.Height(); ++y) {
    const int shifted = y + kBlock / 2, above = shifted / kBlock;
    Mix(thresholds.Row(above), thresholds.Row(above + 1), Ahead(shifted % kBlock), mixed.data(),
        thresholds.Width());
    std::copy_n(image.Row(y), width, source.data() + kBlock / 2);
    CompareRow(source.data(), mixed.data(), target.data(), blocks);
    std::copy_n(target.data() + kBlock / 2, width, result.Row(y));
  }
  return result;
}

}  // namespace korvo::scanner::GrayFilters
