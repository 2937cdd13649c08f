#include "scanner/matrix/aztec/aztec_ripples.h"

#include <algorithm>
#include <array>
#include <vector>

#include "common/vectorized.h"
#include "scanner/shapes/patterned_areas.h"

namespace korvo::scanner {
namespace {

constexpr int kBlock = GrayFilters::BlockContrast::kBlock;

// Pixels to each side of one that it is compared with: enough for modules of 2 to 4 pixels. The sum
// of all fits into 16 bits.
constexpr int kReach = 3, kWindow = 2 * kReach + 1;

// Moves the window of each column down by a row.
KORVO_VECTORIZED void MoveDown(const uint8_t* __restrict entering,
                               const uint8_t* __restrict leaving, uint16_t* __restrict sums,
                               int width) {
  for (int x = 0; x < width; ++x) {
    sums[x] = static_cast<uint16_t>(sums[x] + entering[x] - leaving[x]);
  }
}

// Dark where a pixel is a hundredth darker than the mean around it. `sums` begins kReach columns to
// the left.
KORVO_VECTORIZED void CompareRow(const uint8_t* __restrict row, const uint16_t* __restrict sums,
                                 const uint8_t* __restrict isCalm, uint8_t* __restrict result,
                                 int width) {
  constexpr uint16_t kCount = kWindow * kWindow;
  for (int x = 0; x < width; ++x) {
    uint16_t sum = 0;
    for (int i = 0; i < kWindow; ++i) sum = static_cast<uint16_t>(sum + sums[x + i]);
    const uint16_t least = static_cast<uint16_t>(sum - sum / 128 + kCount / 2);
    result[x] = (static_cast<uint16_t>(kCount * row[x]) > least ? 255 : 0) | isCalm[x];
  }
}

}  // namespace

GrayImage FindAztecRipples(const ImageView& view) {
  const GrayImage& image = view.Image();
  const int width = image.Width(), height = image.Height();
  GrayImage ripples(width, height, kUnwritten);
  if (image.IsEmpty()) return ripples;
  const GrayImage calm = FindPatternedBlocks(GrayFilters::BlockContrast::BlocksOf(image));
  // The picture goes on as it ends.
  const auto row = [&](int y) { return image.Row(std::clamp(y, 0, height - 1)); };
  std::vector<uint16_t> sums(width + 2 * kReach);
  uint16_t* const columns = sums.data() + kReach;
  for (int y = -kReach - 1; y < kReach; ++y) {
    for (int x = 0; x < width; ++x) columns[x] += row(y)[x];
  }
  std::vector<uint8_t> isCalm(calm.Width() * kBlock);
  for (int y = 0; y < height; ++y) {
    MoveDown(row(y + kReach), row(y - kReach - 1), columns, width);
    const uint8_t* blocks = calm.Row(y / kBlock);
    if (std::all_of(blocks, blocks + calm.Width(), [](uint8_t block) { return block != 0; })) {
      std::fill_n(ripples.Row(y), width, uint8_t{255});
      continue;
    }
    if (y % kBlock == 0) {
      for (int x = 0; x < calm.Width(); ++x) std::fill_n(&isCalm[x * kBlock], kBlock, blocks[x]);
    }
    std::fill_n(sums.begin(), kReach, columns[0]);
    std::fill_n(columns + width, kReach, columns[width - 1]);
    CompareRow(image.Row(y), sums.data(), isCalm.data(), ripples.Row(y), width);
  }
  return ripples;
}

}  // namespace korvo::scanner
