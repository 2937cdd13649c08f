#include "scanner/stacked/bar_tiles.h"

#include <algorithm>
#include <cmath>
#include <cstring>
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

// Four of them lie in a word.
void AddTiles(const uint64_t* words, std::vector<uint16_t>& tiles, int* sums) {
  std::memcpy(tiles.data(), words, tiles.size() * sizeof(uint16_t));
  for (size_t x = 0; x < tiles.size(); ++x) sums[x] += tiles[x];
}

// Where so many columns of tiles, from each one on, change more often one way than the other.
template <int kColumns>
KORVO_VECTORIZED void Mark(const int* __restrict all, const int* __restrict even, float leastRatio,
                           uint8_t* __restrict begin, int count) {
  constexpr int kFewestChanges = 10;
  for (int x = 0; x < count; ++x) {
    int changes = all[x] + all[x + 1], others = even[x] + even[x + 1];
    if constexpr (kColumns == 3) changes += all[x + 2], others += even[x + 2];
    begin[x] |= (changes >= kFewestChanges) &
                (static_cast<float>(changes) > leastRatio * static_cast<float>(others));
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
    : dark_(dark),
      all_(kWays * dark.Words(), (dark.Height() + kTile - 1) / kTile),
      even_(all_.Width(), all_.Height()) {
  for (int row = 0; row < all_.Height(); ++row) {
    const int end = std::min((row + 1) * kTile, dark.Height() - 2);
    for (int y = std::max(row * kTile, 1); y < end; ++y) {
      AddChanges(dark.Row(y - 1), dark.Row(y), dark.Row(y + 1), dark.Row(y + 2), all_.Row(row),
                 even_.Row(row), dark.Words());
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
  for (int row = 0; row < mayBeBars.Height(); ++row) {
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
  constexpr float kFewDifferMore = 1.3f;  // by chance
  const int words = dark_.Words(), width = kInWord * words, height = all_.Height();
  const int along = across ^ 1;
  const auto ratio = static_cast<float>(leastRatio);
  Raster<uint8_t> begin(width, height);
  // Of some tiles below each other, all with two more columns of none.
  std::vector<int> all(width + 2), even(width + 2);
  std::vector<uint16_t> tiles(width);
  const auto add = [&](int row) {
    if (row >= height) return;
    AddTiles(all_.Row(row) + across * words, tiles, all.data());
    AddTiles(even_.Row(row) + along * words, tiles, even.data());
  };
  for (int row = 0; row < height; ++row) {
    std::ranges::fill(all, 0);
    std::ranges::fill(even, 0);
    add(row);
    add(row + 1);
    Mark<2>(all.data(), even.data(), kFewDifferMore * ratio, begin.Row(row), width);
    add(row + 2);
    Mark<3>(all.data(), even.data(), ratio, begin.Row(row), width);
  }
  return begin;
}

}  // namespace korvo::scanner
