#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <utility>

#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/least_squares.h"
#include "scanner/matrix/module_grid.h"

namespace korvo::scanner {

// In a blurred picture each module shares some of its grey with its neighbours. Modules that are
// known tell how much.
class ModuleBlur {
 public:
  // Which of a module and its eight neighbours are light, row by row with the first one in bit 0;
  // and the grey value seen there.
  void Learn(unsigned light, int seen) { seen_[light] += kOne + seen; }
  // Learns from every module. They are taken for what `modules` says: light from 128 on.
  void LearnAll(const GrayImage& centres, const GrayImage& modules);

  // The grey values as they would be without blur.
  GrayImage Undo(const GrayImage& centres) const;

 private:
  // How often each such neighbourhood was seen, in multiples of kOne, and the sum of its grey
  // values. There are fewer of them than modules, and all equations follow from them.
  static constexpr uint64_t kOne = uint64_t{1} << 32;
  LeastSquares<10> Equations() const;

  std::array<uint64_t, 512> seen_{};
};

// Reads the modules that lie on a grid.
namespace GridSampler {

// The grey value of each module around its middle, without so many columns and rows at each edge.
GrayImage SampleCentres(const ModuleGrid& grid, const GrayImage& image, int edge = 0);

// What the modules are by their grey values, each judged by those around it: dark below 128, light
// from there on, and the further from it the plainer.
GrayImage Threshold(const GrayImage& centres);
// The same for a blurred picture, from what Threshold() made of it. `fixed` holds what every such
// symbol has in the same place, as ModuleGrid::Fit takes it.
GrayImage ThresholdBlurred(const GrayImage& centres, const GrayImage& fixed, GrayImage modules);

// Whether each module has the same colour in both.
bool AreAlike(const GrayImage& modules, const GrayImage& others);
// Whether hardly any of them is neither dark nor light.
bool ArePlain(std::span<const uint8_t> modules);

// What decode(modules) makes of the modules on a grid, where isPossible(modules) says that they may
// be a symbol's. If it makes nothing of them, their edges may still move the grid to where it does:
// paper bends.
template <typename IsPossible, typename Decode>
auto Read(ModuleGrid& grid, const GrayImage& image, const GrayImage& fixed, IsPossible isPossible,
          Decode decode) -> decltype(decode(fixed)) {
  constexpr float kLeastShare = 0.6f;  // of edges that are where the grid has them
  GrayImage last;
  for (int round = 1;; ++round) {
    const GrayImage centres = SampleCentres(grid, image);
    GrayImage plain = Threshold(centres);
    // Where moving the grid changed nothing, the symbol itself is damaged.
    if (AreAlike(plain, last)) return {};
    last = plain;
    if (isPossible(plain)) {
      if (auto text = decode(plain)) return text;
    }
    const GrayImage blurred = ThresholdBlurred(centres, fixed, std::move(plain));
    if (!isPossible(blurred)) return {};
    if (auto text = decode(blurred)) return text;
    if (round == 3 || grid.Bend(image, blurred) < kLeastShare) return {};
  }
}

}  // namespace GridSampler
}  // namespace korvo::scanner
