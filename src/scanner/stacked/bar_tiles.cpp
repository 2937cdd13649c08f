#include "scanner/stacked/bar_tiles.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "common/vectorized.h"

namespace korvo::scanner {
namespace {

constexpr int kTile = 16, kInWord = 4;  // pixels a side, and how many lie in a word

// How many bits are set, in each quarter of a word. Those near its ends, whose neighbours lie in
// the next word, are left out.
inline uint64_t Count(uint64_t bits) {
  bits &= ~uint64_t{0} << 4 >> 2;
  bits -= bits >> 1 & 0x5555555555555555;
  bits = (bits & 0x3333333333333333) + (bits >> 2 & 0x3333333333333333);
  bits = (bits + (bits >> 4)) & 0x0F0F0F0F0F0F0F0F;
  return (bits + (bits >> 8)) & 0x00FF00FF00FF00FF;
}

// Adds the changes between the second and the third of four pixels that lie in line.
inline void Add(uint64_t a, uint64_t b, uint64_t c, uint64_t d, uint64_t& all, uint64_t& even) {
  all += Count(b ^ c);
  even += Count((b | (a & c)) ^ (c | (b & d)));
}

// Of a row and those around it. The sums are those of all words for one way, then for the next. Two
// loops: the compiler turns none into vector instructions that writes to so many places.
KORVO_VECTORIZED void AddChanges(const uint64_t* __restrict above, const uint64_t* __restrict row,
                                 const uint64_t* __restrict below, const uint64_t* __restrict last,
                                 uint64_t* __restrict all, uint64_t* __restrict even, int words) {
  for (int i = 0; i < words; ++i) {
    const uint64_t a = above[i], b = row[i], c = below[i], d = last[i];
    Add(b << 1, b, b >> 1, b >> 2, all[i], even[i]);
    Add(a, b, c, d, all[words + i], even[words + i]);
  }
  all += 2 * words, even += 2 * words;
  for (int i = 0; i < words; ++i) {
    const uint64_t a = above[i], b = row[i], c = below[i], d = last[i];
    Add(a << 1, b, c >> 1, d >> 2, all[i], even[i]);
    Add(a >> 1, b, c << 1, d << 2, all[words + i], even[words + i]);
  }
}

// Some tiles decide together, and with them all that lie near: a symbol has places that look
// otherwise, and lines or another symbol may stand beside it.
Raster<uint8_t> Spread(const Raster<uint8_t>& tiles) {
  constexpr int kBefore = 4, kBehind = 6;
  const int width = tiles.Width(), height = tiles.Height();
  Raster<uint8_t> spread(width, height);
  std::vector<uint8_t> near(width);
  for (int row = 0; row < height; ++row) {
    std::ranges::fill(near, 0);
    for (int x = 0, filled = 0; x < width; ++x) {
      if (!tiles.Row(row)[x]) continue;
      const int end = std::min(x + kBehind + 1, width);
      std::fill(near.begin() + std::max(x - kBefore, filled), near.begin() + end, uint8_t{1});
      filled = end;
    }
    for (int y = std::max(row - kBefore, 0); y < std::min(row + kBehind + 1, height); ++y) {
      for (int x = 0; x < width; ++x) spread.Row(y)[x] |= near[x];
    }
  }
  return spread;
}

}  // namespace

BarTiles::BarTiles(const BitImage& dark)
    : dark_(dark), tiles_(kInWord * dark.Words(), (dark.Height() + kTile - 1) / kTile, Changes{}) {
  const int words = dark.Words();
  std::vector<uint64_t> all(kWays * words), even(kWays * words);
  for (int row = 0; row < tiles_.Height(); ++row) {
    std::ranges::fill(all, 0);
    std::ranges::fill(even, 0);
    const int end = std::min((row + 1) * kTile, dark.Height() - 2);
    for (int y = std::max(row * kTile, 1); y < end; ++y) {
      AddChanges(dark.Row(y - 1), dark.Row(y), dark.Row(y + 1), dark.Row(y + 2), all.data(),
                 even.data(), words);
    }
    for (int i = 0; i < kWays * words; ++i) {
      for (int quarter = 0; quarter < kInWord; ++quarter) {
        Changes& tile = tiles_.Row(row)[kInWord * (i % words) + quarter];
        tile.all[i / words] = static_cast<uint16_t>(all[i] >> kTile * quarter);
        tile.even[i / words] = static_cast<uint16_t>(even[i] >> kTile * quarter);
      }
    }
  }
}

BitImage BarTiles::Crossing(PointD way, double leastRatio) const {
  constexpr double kFlat = 0.414;  // slopes below lie nearer to 0 than to half a right angle
  const double slope = std::abs(way.y / way.x);
  const Way across = slope < kFlat       ? kRight
                     : slope > 1 / kFlat ? kDown
                     : way.x * way.y > 0 ? kRightDown
                                         : kLeftDown;
  const Raster<uint8_t> mayBeBars = Spread(FindBars(across, leastRatio));
  BitImage bars = dark_;
  std::vector<uint64_t> mask(dark_.Words());
  for (int row = 0; row < tiles_.Height(); ++row) {
    const uint8_t* mayBe = mayBeBars.Row(row);
    for (int i = 0; i < dark_.Words(); ++i) {
      mask[i] = 0;
      for (int tile = 0; tile < kInWord; ++tile) {
        if (mayBe[kInWord * i + tile]) mask[i] |= uint64_t{0xFFFF} << kTile * tile;
      }
    }
    const int end = std::min((row + 1) * kTile, dark_.Height());
    for (int y = row * kTile; y < end; ++y) bars.Keep(y, mask);
  }
  return bars;
}

Raster<uint8_t> BarTiles::FindBars(Way across, double leastRatio) const {
  constexpr int kMostTogether = 3, kFewestChanges = 10;
  const int along = across ^ 1, width = tiles_.Width(), height = tiles_.Height();
  Raster<uint8_t> begin(width, height);
  // Of some tiles below each other, all with two more columns of none.
  std::vector<int> all(width + 2), even(width + 2);
  for (const int side : {2, kMostTogether}) {
    // Fewer tiles differ more by chance.
    const double least = side == kMostTogether ? leastRatio : 1.3 * leastRatio;
    for (int row = 0; row < height; ++row) {
      std::ranges::fill(all, 0);
      std::ranges::fill(even, 0);
      for (int y = row; y < std::min(row + side, height); ++y) {
        for (int x = 0; x < width; ++x) {
          all[x] += tiles_.Row(y)[x].all[across];
          even[x] += tiles_.Row(y)[x].even[along];
        }
      }
      for (int x = 0; x < width; ++x) {
        const int behind = side - 2;  // columns after the next one
        const int changes = all[x] + all[x + 1] + behind * all[x + 2];
        const int others = even[x] + even[x + 1] + behind * even[x + 2];
        if (changes >= kFewestChanges && changes > least * others) begin.Row(row)[x] = 1;
      }
    }
  }
  return begin;
}

}  // namespace korvo::scanner
