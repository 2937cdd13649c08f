#pragma once

#include <algorithm>
#include <cstdint>
#include <type_traits>

#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// A summed-area table: the mean of any window in four look-ups. Loops over all pixels are faster
// with WindowSums.
template <typename T>
class IntegralImage {
 public:
  explicit IntegralImage(const Raster<T>& image) : table_(image.Width() + 1, image.Height() + 1) {
    for (int y = 0; y < image.Height(); ++y) {
      const T* source = image.Row(y);
      const Sum* above = table_.Row(y) + 1;
      Sum* target = table_.Row(y + 1) + 1;
      Sum row = 0;
      for (int x = 0; x < image.Width(); ++x) target[x] = above[x] + (row += source[x]);
    }
  }

  struct SumOfArea {
    float sum, area;
  };
  // Over the columns x - r to x + r and the rows y - r to y + r, clipped to the image.
  SumOfArea SumAndArea(int x, int y, int r) const {
    const int left = std::max(x - r, 0), right = std::min(x + r + 1, table_.Width() - 1);
    const int top = std::max(y - r, 0), bottom = std::min(y + r + 1, table_.Height() - 1);
    const Sum* upper = table_.Row(top);
    const Sum* lower = table_.Row(bottom);
    const Sum sum = lower[right] - lower[left] - upper[right] + upper[left];
    return {static_cast<float>(sum), static_cast<float>((right - left) * (bottom - top))};
  }
  float Mean(int x, int y, int r) const {
    const auto [sum, area] = SumAndArea(x, y, r);
    return sum / area;
  }

 private:
  // Integers may wrap: only differences count.
  using Sum = std::conditional_t<std::is_integral_v<T>, uint32_t, double>;

  Raster<Sum> table_;
};

}  // namespace korvo::scanner
