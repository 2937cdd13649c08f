#include "scanner/stacked/bar_tiles.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "common/vectorized.h"

namespace korvo::scanner {
namespace {

constexpr int kTile = 16;  // pixels a side: a quarter of a word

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

// Of a row and those around it. The sums are those of all words for one way, then for the next.
KORVO_VECTORIZED void AddChanges(const uint64_t* __restrict above, const uint64_t* __restrict row,
                                 const uint64_t* __restrict below, const uint64_t* __restrict last,
                                 uint64_t* __restrict all, uint64_t* __restrict even, int words) {
  for (int i = 0; i < words; ++i) {
    const uint64_t a = above[i], b = row[i], c = below[i], d = last[i];
    Add(b << 1, b, b >> 1, b >> 2, all[i], even[i]);
    Add(a, b, c, d, all[words + i], even[words + i]);
    Add(a << 1, b, c >> 1, d >> 2, all[2 * words + i], even[2 * words + i]);
    Add(a >> 1, b, c << 1, d << 2, all[3 * words + i], even[3 * words + i]);
  }
}

}  // namespace

BarTiles::BarTiles(const BitImage& dark)
    : dark_(dark), tiles_(4 * dark.Words(), (dark.Height() + kTile - 1) / kTile, Changes{}) {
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
      for (int quarter = 0; quarter < 4; ++quarter) {
        Changes& tile = tiles_.Row(row)[4 * (i % words) + quarter];
        tile.all[i / words] = static_cast<uint16_t>(all[i] >> 16 * quarter);
        tile.even[i / words] = static_cast<uint16_t>(even[i] >> 16 * quarter);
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
  const Raster<uint8_t> mayBeBars = FindBars(across, leastRatio);
  BitImage bars = dark_;
  for (int row = 0; row < tiles_.Height(); ++row) {
    for (int column = 0; column < tiles_.Width(); ++column) {
      if (mayBeBars.Row(row)[column]) continue;
      const int first = column * kTile, last = std::min(first + kTile, dark_.Width());
      for (int y = row * kTile; y < std::min((row + 1) * kTile, dark_.Height()); ++y) {
        bars.Whiten(y, first, last);
      }
    }
  }
  return bars;
}

// Some tiles together decide, and with them all that lie near: a symbol has places that look
// otherwise, and lines or another symbol may stand beside it.
Raster<uint8_t> BarTiles::FindBars(Way across, double leastRatio) const {
  constexpr int kReach = 4;
  const int width = tiles_.Width(), height = tiles_.Height();
  Raster<uint8_t> mayBeBars(width, height);
  for (int row = 0; row < height; ++row) {
    for (int column = 0; column < width; ++column) {
      // Fewer tiles differ more by chance.
      const int side = AreBars({column, row, 3, 3}, across, leastRatio)         ? 3
                       : AreBars({column, row, 2, 2}, across, 1.3 * leastRatio) ? 2
                                                                                : 0;
      if (side == 0) continue;
      const int first = std::max(column - kReach, 0), end = std::min(column + side + kReach, width);
      const int bottom = std::min(row + side + kReach, height);
      for (int y = std::max(row - kReach, 0); y < bottom; ++y) {
        std::fill(mayBeBars.Row(y) + first, mayBeBars.Row(y) + end, uint8_t{1});
      }
    }
  }
  return mayBeBars;
}

bool BarTiles::AreBars(const Rectangle& tiles, Way across, double leastRatio) const {
  constexpr int kFewestChanges = 10;
  const int along = across ^ 1;
  int all = 0, even = 0;
  for (int y = tiles.y; y < std::min(tiles.Bottom(), tiles_.Height()); ++y) {
    for (int x = tiles.x; x < std::min(tiles.Right(), tiles_.Width()); ++x) {
      all += tiles_.Row(y)[x].all[across];
      even += tiles_.Row(y)[x].even[along];
    }
  }
  return all >= kFewestChanges && all > leastRatio * even;
}

}  // namespace korvo::scanner
