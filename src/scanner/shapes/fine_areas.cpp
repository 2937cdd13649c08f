#include "scanner/shapes/fine_areas.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <functional>
#include <numeric>

#include "common/vectorized.h"
#include "scanner/imaging/block_threshold.h"
#include "scanner/shapes/patterned_areas.h"

namespace korvo::scanner {
namespace {

constexpr int kCell = 32;  // pixels

// Whether a pixel is so much darker, or lighter, than both of those two pixels away to its sides:
// an edge is neither, a bar is where it is hardly wider than three.
constexpr uint8_t IsThin(uint8_t before, uint8_t value, uint8_t behind, uint8_t least) {
  const uint8_t lightest = std::max(before, behind), darkest = std::min(before, behind);
  const uint8_t above = std::max(value, lightest) - lightest;
  const uint8_t below = darkest - std::min(value, darkest);
  return std::max(above, below) >= least;
}

// Of two pixels, which have less noise together.
constexpr uint8_t Mean(uint8_t a, uint8_t b) { return static_cast<uint8_t>((a + b + 1) >> 1); }

// Adds to each column whether something there is thin across and down, in rows two apart.
KORVO_VECTORIZED void CountThin(const uint8_t* __restrict above, const uint8_t* __restrict row,
                                const uint8_t* __restrict next, const uint8_t* __restrict below,
                                const uint8_t* __restrict least, uint8_t* __restrict across,
                                uint8_t* __restrict down, int count) {
  for (int x = 2; x < count - 2; ++x) {
    across[x] += IsThin(Mean(row[x - 2], next[x - 2]), Mean(row[x], next[x]),
                        Mean(row[x + 2], next[x + 2]), least[x]);
  }
  for (int x = 2; x < count - 2; ++x) {
    down[x] += IsThin(Mean(above[x], above[x + 1]), Mean(row[x], row[x + 1]),
                      Mean(below[x], below[x + 1]), least[x]);
  }
}

// What a cell must show: so much contrast, and on so many of its places something thin that stands
// out from both its sides by a part of that. Where there is no noise, the corner of a tiny symbol
// is enough.
constexpr int kLeastContrast = 40, kLeastChange = 10;
constexpr double kPartOfContrast = 0.12, kLeastShare = 0.04, kLeastShareOfClean = 0.01;

using Range = GrayFilters::BlockContrast::Range;

// By how much noise makes single pixels stand out, but for a few. Most pictures show even blocks.
int MeasureNoise(const Range& blocks) {
  constexpr size_t kEven = 5;  // one block in so many
  constexpr int kMost = 18;
  constexpr double kPart = 0.7;  // of the difference between the darkest pixel and the lightest
  std::array<size_t, 256> counts{};
  for (size_t i = 0; i < blocks.darkest.Data().size(); ++i) {
    ++counts[blocks.lightest.Data()[i] - blocks.darkest.Data()[i]];
  }
  int contrast = 0;
  for (size_t count = counts[0]; kEven * count < blocks.darkest.Data().size();) {
    count += counts[++contrast];
  }
  return std::min(static_cast<int>(kPart * contrast), kMost);
}

// The difference between the lightest and the darkest pixel of each cell.
GrayImage ContrastOfCells(const Range& blocks, Size cells) {
  constexpr int kBlocks = kCell / GrayFilters::BlockContrast::kBlock;
  GrayImage low(cells.width, cells.height, 255), high(cells.width, cells.height, 0);
  for (int y = 0; y < blocks.darkest.Height(); ++y) {
    const uint8_t *darkest = blocks.darkest.Row(y), *lightest = blocks.lightest.Row(y);
    uint8_t *least = low.Row(y / kBlocks), *most = high.Row(y / kBlocks);
    for (int x = 0; x < blocks.darkest.Width(); ++x) {
      least[x / kBlocks] = std::min(least[x / kBlocks], darkest[x]);
      most[x / kBlocks] = std::max(most[x / kBlocks], lightest[x]);
    }
  }
  std::ranges::transform(high.Data(), low.Data(), high.Data().begin(), std::minus());
  return high;
}

// 0 for the cells that show something thin, 255 for others.
GrayImage FindFineCells(const GrayImage& image, const Range& blocks, int noise) {
  constexpr int kStep = 4;  // a part of the rows tells enough
  const auto [width, height] = image.Size();
  const auto cellsFor = [](int pixels) { return (pixels + kCell - 1) / kCell; };
  GrayImage cells = ContrastOfCells(blocks, {cellsFor(width), cellsFor(height)});
  const int leastChange = std::max(kLeastChange, noise);
  const double leastShare = noise == 0 ? kLeastShareOfClean : kLeastShare;
  std::vector<uint8_t> least(width), across(width), down(width);
  for (int row = 0; row < cells.Height(); ++row) {
    for (int x = 0; x < width; ++x) {
      const int contrast = cells.Row(row)[x / kCell];
      least[x] = contrast < kLeastContrast
                     ? 255
                     : std::max(leastChange, static_cast<int>(kPartOfContrast * contrast));
    }
    std::ranges::fill(across, 0);
    std::ranges::fill(down, 0);
    const int top = std::max(row * kCell, 2), bottom = std::min((row + 1) * kCell, height - 2);
    for (int y = top; y < bottom; y += kStep) {
      CountThin(image.Row(y - 2), image.Row(y), image.Row(y + 1), image.Row(y + 2), least.data(),
                across.data(), down.data(), width);
    }
    for (int column = 0; column < cells.Width(); ++column) {
      const int first = column * kCell, last = std::min(first + kCell, width);
      const double enough = leastShare * (last - first) * std::max(bottom - top, 0) / kStep;
      const auto isEnough = [&](const std::vector<uint8_t>& thin) {
        return std::accumulate(thin.begin() + first, thin.begin() + last, 0) > enough;
      };
      cells.Row(row)[column] = isEnough(across) || isEnough(down) ? 0 : 255;
    }
  }
  return cells;
}

// A copy in which those cells are marked that have so many fine ones among the nine around them.
GrayImage MarkWhere(const GrayImage& cells, int fewest) {
  GrayImage marks(cells.Width(), cells.Height(), 255);
  for (int y = 0; y < cells.Height(); ++y) {
    for (int x = 0; x < cells.Width(); ++x) {
      int fine = 0;
      for (int i = 0; i < 9; ++i) fine += cells.GetPixel(x + i % 3 - 1, y + i / 3 - 1) == 0;
      if (fine >= fewest) marks.Row(y)[x] = 0;
    }
  }
  return marks;
}

}  // namespace

FineAreas FindFineAreas(const GrayImage& image) {
  const Range blocks = GrayFilters::BlockContrast::BlocksOf(image);
  const int noise = MeasureNoise(blocks);
  GrayImage cells = FindFineCells(image, blocks, noise);
  // Noise makes some cells look fine, here and there.
  if (noise > 0) cells = MarkWhere(cells, 3);
  const auto count = std::ranges::count(cells.Data(), 0);
  // With room around them, in which blurred bars go on.
  FineAreas fine{CutAlongGaps(MarkWhere(cells, 1)),
                 static_cast<double>(count) / std::ssize(cells.Data())};
  for (Rectangle& area : fine.areas) {
    area = {area.x * kCell, area.y * kCell,
            std::min(area.Right() * kCell, image.Width()) - area.x * kCell,
            std::min(area.Bottom() * kCell, image.Height()) - area.y * kCell};
  }
  return fine;
}

}  // namespace korvo::scanner
