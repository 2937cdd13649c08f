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

// Of each cell and the eight around it.
KORVO_VECTORIZED void AddAround(const int32_t* __restrict cells, int columns,
                                int32_t* __restrict sums, int count) {
  for (int i = 0; i < count; ++i) {
    const int32_t* above = cells + i - columns;
    const int32_t* below = cells + i + columns;
    sums[i] = above[-1] + above[0] + above[1] + cells[i - 1] + cells[i] + cells[i + 1] + below[-1] +
              below[0] + below[1];
  }
}

// How much some cells change in four directions, each an eighth of a turn from the one before.
struct Changes {
  int32_t first, second, third, fourth;

  // Whether a line in the first direction can meet bars there; or one half way to the second, where
  // `between` has all bits instead of none.
  bool HasBars(int32_t between, int32_t least) const {
    const int32_t along = first + (second & between), across = third + (fourth & between);
    const int32_t aside = second - fourth - ((first - third) & between);
    return (along >= least) & (4 * along > 5 * across) &
           (4 * std::abs(aside) <= 3 * (along - across));
  }
};

// By three cells on the line, or where that meets only the ends of small bars, by all nine.
KORVO_VECTORIZED void Mark(const int32_t* const* cells, const int32_t* const* around, int next,
                           int32_t between, int32_t least, uint8_t* __restrict isStriped,
                           int count) {
  const int32_t *a = cells[0], *b = cells[1], *c = cells[2], *d = cells[3];
  const int32_t *e = around[0], *f = around[1], *g = around[2], *h = around[3];
  for (int i = 0; i < count; ++i) {
    const int before = i - next, behind = i + next;
    const Changes onLine{a[before] + a[i] + a[behind], b[before] + b[i] + b[behind],
                         c[before] + c[i] + c[behind], d[before] + d[i] + d[behind]};
    const Changes all{e[i], f[i], g[i], h[i]};
    isStriped[i] = onLine.HasBars(between, least) | all.HasBars(between, least);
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
  const int count = columns_ * rows_, margin = columns_ + 1;
  for (auto& changes : changes_) changes.resize(count + 2 * margin);
  for (int row = 0; row < rows_; ++row) {
    const uint8_t* pixels = image.Row(std::min(row * kSide, height_ - kSide - 1));
    for (int column = 0; column + 1 < columns_; column += 2) {
      const TwoCells cells =
          MeasureTwo(pixels + std::min(column * kSide, width_ - 2 * kSide - 1), width_, kSide);
      for (size_t i = 0; i < changes_.size(); ++i) {
        int32_t* cell = &changes_[i][margin + row * columns_ + column];
        cell[0] = _mm_cvtsi128_si32(cells.changes[i]);
        cell[1] = _mm_cvtsi128_si32(_mm_srli_si128(cells.changes[i], kSide));
      }
    }
  }
  for (size_t i = 0; i < changes_.size(); ++i) {
    around_[i].resize(count);
    AddAround(changes_[i].data() + margin, columns_, around_[i].data(), count);
  }
}

StripedCells::Marks StripedCells::Along(PointD direction) const {
  constexpr int kPixels = 3 * kSide * kSide;  // of three cells
  // Levels of grey from pixel to pixel, on average: by bars that are as far apart as any.
  constexpr int kLeastChange = 15;
  Marks marks;
  marks.direction_ = direction;
  marks.columns_ = columns_;
  const int count = columns_ * rows_, margin = columns_ + 1;
  marks.isStriped_.assign(count, 1);
  marks.area_ = {0, 0, width_, height_};
  if (changes_[0].empty()) return marks;
  // In eighths of half a turn.
  const int angle =
      ToInt(std::round(std::atan2(direction.y, direction.x) * 8 / std::numbers::pi) + 16) % 8;
  const bool isBetween = angle % 2;
  const int nexts[] = {1, 1, columns_ + 1, columns_, columns_, columns_, columns_ - 1, 1};
  std::array<const int32_t*, 4> cells, around;
  for (size_t i = 0; i < cells.size(); ++i) {
    const size_t way = (angle / 2 + i) % cells.size();
    cells[i] = changes_[way].data() + margin;
    around[i] = around_[way].data();
  }
  // Between two directions it must change twice as much in each.
  const int32_t least = kLeastChange * kPixels * (isBetween ? 4 : 1) / 2;
  Mark(cells.data(), around.data(), nexts[angle], isBetween ? -1 : 0, least,
       marks.isStriped_.data(), count);
  const Rectangle striped = AreaOf(marks.isStriped_, columns_);
  marks.area_ = Intersection<int>(
      {striped.x * kSide, striped.y * kSide, striped.width * kSide, striped.height * kSide},
      marks.area_);
  return marks;
}

}  // namespace korvo::scanner
