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

EdgeLines::EdgeLines(const BitImage& dark, Point corner, PointD way, int step) : step_(step) {
  // Lines go down the columns, or up, and to the right by up to one pixel with each row. Those that
  // lie flatter do so with rows for columns.
  const bool isTurned = std::abs(way.x) > std::abs(way.y), isUp = way.x * way.y < 0;
  const auto turned = [&](PointD p) { return isTurned ? PointD{p.y, p.x} : p; };
  const double slope = std::abs(turned(way).x / turned(way).y);
  const int height = isTurned ? dark.Width() : dark.Height();
  if (isTurned && slope == 0) {
    FollowRows(dark);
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
  if (next_ >= ends_.size()) return nullptr;
  const size_t begin = next_ == 0 ? 0 : ends_[next_ - 1];
  line_.edges = std::span(edges_).subspan(begin, ends_[next_] - begin);
  line_.from = first_ + aside_ * static_cast<double>(next_);
  ++line_.number;
  next_ += step_;
  return &line_;
}

void EdgeLines::FollowRows(const BitImage& dark) {
  const auto forEachChange = [&](int y, auto see) {  // 64 pixels at a time
    uint64_t before = 0;
    for (int i = 0; i < dark.Words(); ++i) {
      const uint64_t bits = dark.Row(y)[i];
      see(bits ^ (bits << 1 | before), 64 * i);
      before = bits >> 63;
    }
  };
  // Textures have so many edges that room is made for them once.
  size_t count = 0;
  for (int y = step_ / 2; y < dark.Height(); y += step_) {
    forEachChange(y, [&](uint64_t changes, int) { count += std::popcount(changes); });
  }
  edges_.reserve(count);
  for (int y = step_ / 2; y < dark.Height(); y += step_) {
    forEachChange(y, [&](uint64_t changes, int first) {
      ForEachBit(changes, first, [&](int x) { edges_.push_back(x); });
    });
    ends_.resize(ends_.size() + step_, static_cast<uint32_t>(edges_.size()));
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
