#include "scanner/stacked/bar_tiles.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#include "common/vectorized.h"

namespace korvo::scanner {
namespace {

constexpr int kTile = 16, kInWord = 4;  // pixels a side, and how many lie in a word

// How many bits are set, in each quarter of a word.
inline uint64_t CountAll(uint64_t bits) {
  bits -= bits >> 1 & 0x5555555555555555;
  bits = (bits & 0x3333333333333333) + (bits >> 2 & 0x3333333333333333);
  bits = (bits + (bits >> 4)) & 0x0F0F0F0F0F0F0F0F;
  return (bits + (bits >> 8)) & 0x00FF00FF00FF00FF;
}

// Without those near its ends, whose neighbours lie in the next word.
constexpr uint64_t kInside = ~uint64_t{0} << 4 >> 2;
constexpr int kCounted = kTile - 2;  // of a tile's columns, at least
inline uint64_t Count(uint64_t bits) { return CountAll(bits & kInside); }

// The changes between the second and the third of four pixels that lie in line, where gaps of one
// pixel don't count.
inline uint64_t Even(uint64_t a, uint64_t b, uint64_t c, uint64_t d) {
  return (b | (a & c)) ^ (c | (b & d));
}

inline void Add(uint64_t a, uint64_t b, uint64_t c, uint64_t d, uint64_t& all, uint64_t& even) {
  all += Count(b ^ c);
  even += Count(Even(a, b, c, d));
}

// Of a row and those around it, to the right and down. The sums are those of all words for one way,
// then for the next. `upright` keeps the changes that are in all rows, `level` counts the rows that
// change everywhere in a tile.
KORVO_VECTORIZED void AddChanges(const uint64_t* __restrict above, const uint64_t* __restrict row,
                                 const uint64_t* __restrict below, const uint64_t* __restrict last,
                                 uint64_t* __restrict all, uint64_t* __restrict even,
                                 uint64_t* __restrict upright, uint64_t* __restrict level,
                                 int words) {
  for (int i = 0; i < words; ++i) {
    const uint64_t b = row[i], c = below[i], right = Even(b << 1, b, b >> 1, b >> 2);
    const uint64_t down = CountAll(Even(above[i], b, c, last[i]) | ~kInside);
    all[i] += Count(b ^ b >> 1);
    even[i] += Count(right);
    upright[i] &= right;
    all[words + i] += Count(b ^ c);
    even[words + i] += down - CountAll(~kInside);
    level[i] += down >> 4 & 0x0001000100010001;
  }
}

// The same for both ways at 45 degrees.
KORVO_VECTORIZED void AddChangesAslant(const uint64_t* __restrict above,
                                       const uint64_t* __restrict row,
                                       const uint64_t* __restrict below,
                                       const uint64_t* __restrict last, uint64_t* __restrict all,
                                       uint64_t* __restrict even, int words) {
  for (int i = 0; i < words; ++i) {
    const uint64_t a = above[i], b = row[i], c = below[i], d = last[i];
    Add(a << 1, b, c >> 1, d >> 2, all[i], even[i]);
    Add(a >> 1, b, c << 1, d << 2, all[words + i], even[words + i]);
  }
}

// Takes the sides of a line right through a tile away from its changes, as frames and tables have
// them: they are no part of what stands there. More are bars.
void LeaveOutLine(uint64_t sides, int length, int tile, uint64_t* changes) {
  const int shift = tile % kInWord * kTile;
  const uint64_t count = sides >> shift & 0xFFFF;
  if (count <= 2) changes[tile / kInWord] -= count * static_cast<uint64_t>(length) << shift;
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
  for (int x = 0; x < count; ++x) {
    int changes = all[x] + all[x + 1], others = even[x] + even[x + 1];
    if constexpr (kColumns == 3) changes += all[x + 2], others += even[x + 2];
    begin[x] |=
        (changes >= 10) & (static_cast<float>(changes) > leastRatio * static_cast<float>(others));
  }
}

// Some tiles decide together, and with them all that lie near, or between two such places: a symbol
// has places that look otherwise, and lines or another symbol may stand beside it.
Raster<uint8_t> Spread(const Raster<uint8_t>& tiles) {
  constexpr int kBefore = 4, kBehind = 6, kWidestGap = 3;  // in tiles
  const int width = tiles.Width(), height = tiles.Height();
  Raster<uint8_t> spread(width, height);
  std::vector<uint8_t> near(width);
  for (int row = 0; row < height; ++row) {
    std::ranges::fill(near, 0);
    for (int x = 0, filled = 0; x < width; ++x) {
      if (!tiles.Row(row)[x]) continue;
      const int end = std::min(x + kBehind + 1, width);
      const int begin = x - kBefore > filled + kWidestGap ? x - kBefore : filled;
      std::fill(near.begin() + begin, near.begin() + end, uint8_t{1});
      filled = end;
    }
    for (int y = std::max(row - kBefore, 0); y < std::min(row + kBehind + 1, height); ++y) {
      for (int x = 0; x < width; ++x) spread.Row(y)[x] |= near[x];
    }
  }
  return spread;
}

}  // namespace

BarTiles::BarTiles(const BitImage& dark, std::span<const PointD> ways)
    : dark_(dark),
      all_(kWays * dark.Words(), (dark.Height() + kTile - 1) / kTile),
      even_(all_.Width(), all_.Height()) {
  const auto isAslant = [](PointD way) { return WayNear(way) >= kRightDown; };
  const bool isAnyAslant = std::ranges::any_of(ways, isAslant);
  const bool areAllAslant = std::ranges::all_of(ways, isAslant);
  const int words = dark.Words();
  std::vector<uint64_t> upright(words), level(words);
  for (int row = 0; row < all_.Height(); ++row) {
    std::ranges::fill(upright, ~uint64_t{0});
    std::ranges::fill(level, 0);
    uint64_t *all = all_.Row(row), *even = even_.Row(row);
    const int first = std::max(row * kTile, 1);
    const int end = std::min((row + 1) * kTile, dark.Height() - 2);
    for (int y = first; y < end; ++y) {
      const uint64_t *above = dark.Row(y - 1), *here = dark.Row(y);
      const uint64_t *below = dark.Row(y + 1), *last = dark.Row(y + 2);
      if (!areAllAslant) {
        AddChanges(above, here, below, last, all, even, upright.data(), level.data(), words);
      }
      if (isAnyAslant) {
        AddChangesAslant(above, here, below, last, all + 2 * words, even + 2 * words, words);
      }
    }
    if (areAllAslant) continue;
    // Tiles at the end of the image may hold too little of some bars to tell.
    if (end - first < kTile - 1) continue;
    for (int tile = 0; tile < dark.Width() / kTile; ++tile) {
      LeaveOutLine(Count(upright[tile / kInWord]), end - first, tile, even);
      LeaveOutLine(level[tile / kInWord], kCounted, tile, even + words);
    }
  }
}

BarTiles::Way BarTiles::WayNear(PointD way) {
  constexpr double kFlat = 0.414;  // slopes below lie nearer to 0 than to half a right angle
  const double slope = std::abs(way.y / way.x);
  if (slope < kFlat) return kRight;
  if (slope > 1 / kFlat) return kDown;
  return way.x * way.y > 0 ? kRightDown : kLeftDown;
}

BitImage BarTiles::Crossing(PointD way, double leastRatio) const {
  const Raster<uint8_t> mayBeBars = Spread(FindBars(WayNear(way), leastRatio));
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
