#include "scanner/stacked/edge_lines.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <utility>

#include "common/vectorized.h"

namespace korvo::scanner {
namespace {

// How far a line has moved to the right after some rows.
int Aside(double slope, int rows) { return static_cast<int>(std::floor(slope * rows + 0.5)); }

// Where a row differs from the one before, moved to the right by one pixel or none, as far as the
// mask tells.
KORVO_VECTORIZED void FindChanges(const uint64_t* __restrict row, const uint64_t* __restrict before,
                                  int moved, const uint64_t* __restrict mask,
                                  uint64_t* __restrict changes, int words) {
  changes[0] = (row[0] ^ before[0] << moved) & mask[0];
  for (int i = 1; i < words; ++i) {
    const uint64_t last = before[i] << moved | before[i - 1] >> 1 >> (63 - moved);
    changes[i] = (row[i] ^ last) & mask[i];
  }
}

}  // namespace

EdgeLines::EdgeLines(BitImage dark, Point corner, PointD way, int step) : step_(step) {
  // Lines go down the columns, or up, and to the right by up to one pixel with each row. Those that
  // lie flatter do so with rows for columns.
  const bool isTurned = std::abs(way.x) > std::abs(way.y), isUp = way.x * way.y < 0;
  const auto turned = [&](PointD p) { return isTurned ? PointD{p.y, p.x} : p; };
  const double slope = std::abs(turned(way).x / turned(way).y);
  const int height = isTurned ? dark.Width() : dark.Height();
  if (slope == 0) {
    rows_ = isTurned ? std::move(dark) : dark.Columns();
  } else {
    FollowColumns(isTurned ? dark.Columns() : dark, slope, isUp);
  }
  // An edge lies half a step before its pixel's middle.
  const double first = step / 2 - Aside(slope, height);
  first_ = turned({first + 0.5 - slope / 2, isUp ? height * 1.0 : 0}) + ToDouble(corner);
  aside_ = turned({1, 0});
  line_.number = 0;
  line_.way = turned({slope, isUp ? -1.0 : 1.0});
}

const EdgeLine* EdgeLines::Next() {
  if (rows_.Height() > 0) {
    const size_t row = next_ + step_ / 2;
    if (row >= static_cast<size_t>(rows_.Height())) return nullptr;
    FollowRow(static_cast<int>(row));
    line_.edges = edges_;
  } else {
    if (next_ >= ends_.size()) return nullptr;
    const size_t begin = next_ == 0 ? 0 : ends_[next_ - 1];
    line_.edges = std::span(edges_).subspan(begin, ends_[next_] - begin);
  }
  line_.from = first_ + aside_ * static_cast<double>(next_);
  ++line_.number;
  next_ += step_;
  return &line_;
}

// 64 pixels at a time.
void EdgeLines::FollowRow(int y) {
  edges_.clear();
  const uint64_t* row = std::as_const(rows_).Row(y);
  uint64_t before = 0;
  for (int i = 0; i < rows_.Words(); ++i) {
    const uint64_t bits = row[i];
    ForEachBit(bits ^ (bits << 1 | before), 64 * i, [&](int x) { edges_.push_back(x); });
    before = bits >> 63;
  }
}

// All lines at once, row after row, 64 pixels at a time.
void EdgeLines::FollowColumns(const BitImage& dark, double slope, bool isUp) {
  const int height = dark.Height(), words = dark.Words();
  const int first = step_ / 2 - Aside(slope, height);  // where the first line begins
  ends_.assign(std::max(dark.Width() - first, 0), 0);
  // Pixels that lines meet, by the first of them in a row.
  std::vector<std::vector<uint64_t>> masks(step_, std::vector<uint64_t>(words));
  for (int x = 0; x < 64 * words; ++x) masks[x % step_][x / 64] |= uint64_t{1} << x % 64;
  std::vector<uint64_t> changes(words);
  const std::vector<uint64_t> light(words);
  // Calls see(line, row) for each edge.
  const auto forEachEdge = [&](auto see) {
    const uint64_t* before = light.data();
    for (int i = 0, last = first; i <= height; ++i) {
      const uint64_t* row = i == height ? light.data() : dark.Row(isUp ? height - 1 - i : i);
      const int begin = first + Aside(slope, i);
      const auto& mask = masks[(begin % step_ + step_) % step_];
      FindChanges(row, before, begin - last, mask.data(), changes.data(), words);
      for (int word = 0; word < words; ++word) {
        ForEachBit(changes[word], 64 * word, [&](int x) { see(x - begin, i); });
      }
      before = row;
      last = begin;
    }
  };
  // Twice, to count them first: keeping them in between would take longer, and as much memory
  // again.
  forEachEdge([&](int line, int) { ++ends_[line]; });
  uint32_t count = 0;
  for (uint32_t& end : ends_) count += std::exchange(end, count);
  edges_.resize(count);
  forEachEdge([&](int line, int row) { edges_[ends_[line]++] = row; });
}

}  // namespace korvo::scanner
