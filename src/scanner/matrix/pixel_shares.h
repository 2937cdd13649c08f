#pragma once

#include <algorithm>
#include <cstddef>
#include <span>
#include <vector>

#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// Modules in a line, as large as pixels or larger, as a computer draws them: each pixel is the mean
// of what it covers. So the modules follow from the pixels, even where no pixel is a single one's.
class PixelShares {
 public:
  // Where the first module begins and each one ends, in pixels.
  explicit PixelShares(std::vector<double> edges);

  // The modules of a picture of `pixels`, which may hold more than them: 0 and 1 where pixels are.
  static FloatImage FindModules(const FloatImage& pixels, const PixelShares& across,
                                const PixelShares& down);

  // What no modules from 0 to 1 explain of a line of pixels, in squares.
  float Unexplained(std::span<const float> pixels) const;

  // Calls visit(pixel, share) for each pixel from one place to another.
  template <typename Visit>
  static void ForEachPixel(double from, double to, Visit visit) {
    for (int pixel = static_cast<int>(from); pixel < to; ++pixel) {
      visit(pixel, std::min(to, pixel + 1.0) - std::max(from, static_cast<double>(pixel)));
    }
  }

 private:
  int Modules() const { return static_cast<int>(diagonal_.size()); }
  // Least squares. Pixels and modules stand so many places apart.
  void Solve(const float* pixels, ptrdiff_t pixelStep, float* modules, ptrdiff_t moduleStep) const;

  std::vector<double> edges_;
  // The equations' matrix, as its factors: each module shares pixels with the next one alone.
  std::vector<double> diagonal_, beside_;
};

}  // namespace korvo::scanner
