#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <vector>

#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// Modules in a line, as large as pixels or larger, as a computer draws them: each pixel is the mean
// of what it covers. So the modules follow from the pixels, even where no pixel is a single one's.
class PixelShares {
 public:
  // Several lines, worked on side by side: what all of them have at one place after the other.
  static constexpr int kLines = 8;
  using Lines = std::vector<std::array<float, kLines>>;

  // Where the first module begins and each one ends, in pixels.
  explicit PixelShares(const std::vector<double>& edges);

  // The modules of a picture of `pixels`, which may hold more than them: 0 and 1 where pixels are.
  static FloatImage FindModules(const FloatImage& pixels, const PixelShares& across,
                                const PixelShares& down);

  // The rows from `first` on, so many apart. There are zeros below the image.
  static Lines TakeRows(const FloatImage& image, int first, int step = 1);
  // What no modules from 0 to 1 explain of lines of pixels, in squares.
  float Unexplained(const Lines& pixels) const;

  // Calls visit(pixel, share) for each pixel from one place to another.
  template <typename Visit>
  static void ForEachPixel(double from, double to, Visit visit) {
    for (int pixel = static_cast<int>(from); pixel < to; ++pixel) {
      visit(pixel, std::min(to, pixel + 1.0) - std::max(from, static_cast<double>(pixel)));
    }
  }

 private:
  // What a module has of a pixel.
  struct Share {
    int module, pixel;
    double size;
  };

  int Modules() const { return static_cast<int>(diagonal_.size()); }
  // Least squares.
  void Solve(const Lines& pixels, Lines& modules) const;
  // The modules of each row of pixels.
  FloatImage SolveRows(const FloatImage& pixels) const;

  std::vector<Share> shares_;
  // The equations' matrix, as its factors: each module shares pixels with the next one alone.
  std::vector<double> diagonal_, beside_;
};

FloatImage ExchangeRowsAndColumns(const FloatImage& image);

}  // namespace korvo::scanner
