#pragma once

#include <array>

#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/least_squares.h"
#include "scanner/matrix/module_grid.h"

namespace korvo::scanner {

// In a blurred picture each module shares some of its grey with its neighbours. Modules that are
// known tell how much.
class ModuleBlur {
 public:
  // Whether a module and its eight neighbours, row by row, are light; and the grey value seen
  // there.
  void Learn(const std::array<bool, 9>& light, int seen);
  // Learns from every module. They are taken for what `modules` says: light from 128 on.
  void LearnAll(const GrayImage& centres, const GrayImage& modules);

  // The grey values as they would be without blur.
  GrayImage Undo(const GrayImage& centres) const;

 private:
  LeastSquares<10> equations_;
};

// Reads the modules that lie on a grid.
namespace GridSampler {

// The grey value of each module around its middle, without so many columns and rows at each edge.
GrayImage SampleCentres(const ModuleGrid& grid, const GrayImage& image, int edge = 0);

// What the modules are by their grey values, each judged by those around it: dark below 128, light
// from there on, and the further from it the plainer.
GrayImage Threshold(const GrayImage& centres);
// The same for a blurred picture. `fixed` holds what every such symbol has in the same place, as
// ModuleGrid::Fit takes it.
GrayImage ThresholdBlurred(const GrayImage& centres, const GrayImage& fixed);

// What decode(modules) makes of the modules on a grid, where isPossible(modules) says that they may
// be a symbol's. If it makes nothing of them, their edges may still move the grid to where it does:
// paper bends.
template <typename IsPossible, typename Decode>
auto Read(ModuleGrid& grid, const GrayImage& image, const GrayImage& fixed, IsPossible isPossible,
          Decode decode) -> decltype(decode(fixed)) {
  constexpr float kLeastShare = 0.6f;
  for (int round = 1;; ++round) {
    const GrayImage centres = SampleCentres(grid, image);
    const GrayImage plain = Threshold(centres);
    if (isPossible(plain)) {
      if (auto text = decode(plain)) return text;
    }
    const GrayImage blurred = ThresholdBlurred(centres, fixed);
    if (!isPossible(blurred)) return {};
    if (auto text = decode(blurred)) return text;
    if (round == 3 || grid.Bend(image, blurred) < kLeastShare) return {};
  }
}

}  // namespace GridSampler
}  // namespace korvo::scanner
