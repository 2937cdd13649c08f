#include "scanner/postal/striped_cells.h"

#include <emmintrin.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "common/numbers.h"
#include "common/vectorized.h"

namespace korvo::scanner {
namespace {

__m128i Load(const uint8_t* pixels) {
  return _mm_loadu_si128(reinterpret_cast<const __m128i*>(pixels));
}

// Of two cells beside each other, in the order of StripedCells::changes_.
struct TwoCells {
  __m128i changes[4];
};

TwoCells MeasureTwo(const uint8_t* pixels, int width, int rows) {
  TwoCells cells{};
  auto& changes = cells.changes;
  for (int row = 0; row < rows; ++row, pixels += width) {
    const __m128i here = Load(pixels), right = Load(pixels + 1);
    const __m128i below = Load(pixels + width), both = Load(pixels + width + 1);
    changes[0] = _mm_add_epi32(changes[0], _mm_sad_epu8(here, right));
    changes[1] = _mm_add_epi32(changes[1], _mm_sad_epu8(here, both));
    changes[2] = _mm_add_epi32(changes[2], _mm_sad_epu8(here, below));
    changes[3] = _mm_add_epi32(changes[3], _mm_sad_epu8(right, below));
  }
  return cells;
}

// How much more cells change along the line than a quarter as much again as at right angles, and
// how much at all.
KORVO_VECTORIZED void Compare(const int32_t* __restrict along, const int32_t* __restrict alongToo,
                              const int32_t* __restrict across, const int32_t* __restrict acrossToo,
                              int32_t* __restrict more, int32_t* __restrict all, int count) {
  for (int i = 0; i < count; ++i) {
    all[i] = along[i] + alongToo[i];
    more[i] = 4 * all[i] - 5 * (across[i] + acrossToo[i]);
  }
}

// Each cell together with the one before and the one behind.
KORVO_VECTORIZED void AddNeighbours(const int32_t* __restrict cells, int next,
                                    int32_t* __restrict sums, int count) {
  for (int i = 0; i < count; ++i) sums[i] = cells[i - next] + cells[i] + cells[i + next];
}

// Along the line alone, or where that meets only the ends of small bars, with what is beside it.
KORVO_VECTORIZED void Mark(const int32_t* __restrict more, const int32_t* __restrict all,
                           int beside, int32_t least, uint8_t* __restrict isStriped, int count) {
  for (int i = 0; i < count; ++i) {
    const int32_t wideMore = more[i - beside] + more[i] + more[i + beside];
    const int32_t wideAll = all[i - beside] + all[i] + all[i + beside];
    isStriped[i] = ((more[i] > 0) & (all[i] >= least)) | ((wideMore > 0) & (wideAll >= least));
  }
}

KORVO_VECTORIZED bool Unite(const uint8_t* __restrict marks, uint8_t* __restrict all, int count) {
  uint8_t any = 0;
  for (int i = 0; i < count; ++i) {
    all[i] |= marks[i];
    any |= marks[i];
  }
  return any != 0;
}

// Of the cells, not of pixels.
Rectangle AreaOf(const std::vector<uint8_t>& marks, int columns) {
  std::vector<uint8_t> united(columns);
  int top = -1, bottom = 0;
  for (int row = 0; size_t{1} * row * columns < marks.size(); ++row) {
    if (!Unite(marks.data() + size_t{1} * row * columns, united.data(), columns)) continue;
    if (top < 0) top = row;
    bottom = row + 1;
  }
  if (top < 0) return {};
  const auto left = std::ranges::find(united, 1) - united.begin();
  const auto right = std::find(united.rbegin(), united.rend(), 1).base() - united.begin();
  return {static_cast<int>(left), top, static_cast<int>(right - left), bottom - top};
}

}  // namespace

StripedCells::StripedCells(const GrayImage& image)
    : width_(image.Width()),
      height_(image.Height()),
      columns_(width_ / kSide + 2),
      rows_(height_ / kSide + 1) {
  if (width_ <= 2 * kSide || height_ <= kSide) return;
  for (auto& changes : changes_) changes.resize(static_cast<size_t>(columns_) * rows_);
  for (int row = 0; row < rows_; ++row) {
    const uint8_t* pixels = image.Row(std::min(row * kSide, height_ - kSide - 1));
    for (int column = 0; column + 1 < columns_; column += 2) {
      const TwoCells cells =
          MeasureTwo(pixels + std::min(column * kSide, width_ - 2 * kSide - 1), width_, kSide);
      for (size_t i = 0; i < changes_.size(); ++i) {
        int32_t* cell = &changes_[i][static_cast<size_t>(row) * columns_ + column];
        cell[0] = _mm_cvtsi128_si32(cells.changes[i]);
        cell[1] = _mm_cvtsi128_si32(_mm_srli_si128(cells.changes[i], kSide));
      }
    }
  }
}

StripedCells::Marks StripedCells::Along(PointD direction, int leastChange) const {
  constexpr int kPixels = 3 * kSide * kSide;
  Marks marks;
  marks.direction_ = direction;
  marks.columns_ = columns_;
  const size_t count = static_cast<size_t>(columns_) * rows_;
  marks.isStriped_.assign(count, 1);
  marks.area_ = {0, 0, width_, height_};
  if (changes_[0].empty()) return marks;
  // In eighths of half a turn.
  const int angle =
      ToInt(std::round(std::atan2(direction.y, direction.x) * 8 / std::numbers::pi) + 16) % 8;
  const int first = angle / 2, second = (first + angle % 2) % 4;
  const int nexts[] = {1, 1, columns_ + 1, columns_, columns_, columns_, columns_ - 1, 1};
  // Beyond the image nothing changes.
  const int margin = columns_ + 1, size = static_cast<int>(count);
  std::vector<int32_t> cells[4];
  int32_t* starts[4];
  for (size_t i = 0; i < std::size(cells); ++i) {
    cells[i].resize(count + 2 * margin);
    starts[i] = cells[i].data() + margin;
  }
  const auto [more, all, moreAround, allAround] = starts;
  Compare(changes_[first].data(), changes_[second].data(), changes_[(first + 2) % 4].data(),
          changes_[(second + 2) % 4].data(), more, all, size);
  AddNeighbours(more, nexts[angle], moreAround, size);
  AddNeighbours(all, nexts[angle], allAround, size);
  Mark(moreAround, allAround, nexts[(angle + 4) % 8], leastChange * kPixels * (1 + angle % 2),
       marks.isStriped_.data(), size);
  const Rectangle striped = AreaOf(marks.isStriped_, columns_);
  marks.area_ = Intersection<int>(
      {striped.x * kSide, striped.y * kSide, striped.width * kSide, striped.height * kSide},
      marks.area_);
  return marks;
}

}  // namespace korvo::scanner
