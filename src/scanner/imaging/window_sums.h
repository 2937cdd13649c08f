#pragma once

#include <algorithm>
#include <type_traits>
#include <vector>

#include "common/vectorized.h"
#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// The sums over the square window around every pixel, clipped to the image: row after row, in time
// that does not depend on the window's size and in memory for a few rows.
//
//   WindowSums window(image, radius);
//   for (int y = 0; y < image.Height(); ++y) {
//     window.MoveToNextRow();
//     ... window.Sums()[x] / window.Areas()[x] is the mean around (x, y)
//   }
template <typename T>
class WindowSums {
 public:
  // The window has 2 * radius + 1 columns and rows, at most kMaxRadius of them on each side.
  static constexpr int kMaxRadius = 1400;  // so that the sum of its bytes fits 32 bits

  WindowSums(const Raster<T>& image, int radius)
      : image_(image),
        radius_(std::clamp(radius, 0, kMaxRadius)),
        columns_(image.Width()),
        running_(image.Width() + 2 * radius_ + 1),
        columnCounts_(image.Width()),
        sums_(image.Width()),
        areas_(image.Width()) {
    for (int x = 0; x < image.Width(); ++x) columnCounts_[x] = Count(x, image.Width());
    for (int y = 0; y < std::min(radius_, image.Height()); ++y) AddRow(y);
  }

  void MoveToNextRow() {
    ++y_;
    const int entering = y_ + radius_, leaving = y_ - radius_ - 1;
    if (entering < image_.Height()) AddRow(entering);
    if (leaving >= 0) SubtractRow(leaving);

    const int width = image_.Width(), window = 2 * radius_ + 1;
    Sum* running = running_.data() + radius_ + 1;
    Sum total = 0;
    for (int x = 0; x < width; ++x) running[x] = total += columns_[x];
    std::fill_n(running + width, radius_, total);

    const Sum *first = running_.data(), *last = first + window;
    Compute(sums_, [&](size_t x) { return ToFloat(last[x] - first[x]); });
    const float rows = Count(y_, image_.Height());
    Compute(areas_, [&](size_t x) { return rows * columnCounts_[x]; });
  }

  const float* Sums() const { return sums_.data(); }
  const float* Areas() const { return areas_.data(); }

 private:
  // Integers may wrap: only differences count.
  using Sum = std::conditional_t<std::is_integral_v<T>, uint32_t, double>;

  static float ToFloat(Sum sum) {
    if constexpr (std::is_integral_v<T>) {
      return static_cast<float>(static_cast<int32_t>(sum));
    } else {
      return static_cast<float>(sum);
    }
  }
  float Count(int at, int length) const {
    return static_cast<float>(std::min(at + radius_ + 1, length) - std::max(at - radius_, 0));
  }
  void AddRow(int y) {
    const T* row = image_.Row(y);
    Compute(columns_, [&](size_t x) { return columns_[x] + row[x]; });
  }
  void SubtractRow(int y) {
    const T* row = image_.Row(y);
    Compute(columns_, [&](size_t x) { return columns_[x] - row[x]; });
  }
  // Many values at once.
  template <typename Value, typename ValueAt>
  static void Compute(std::vector<Value>& values, ValueAt valueAt) {
    InBlocks(values.size(), [&](size_t first, auto count) {
      Value block[kVectorizedBlock];
      for (size_t i = 0; i < count; ++i) block[i] = valueAt(first + i);
      std::copy_n(block, count, &values[first]);
    });
  }

  const Raster<T>& image_;
  int radius_, y_ = -1;
  std::vector<Sum> columns_, running_;
  std::vector<float> columnCounts_, sums_, areas_;
};

}  // namespace korvo::scanner
