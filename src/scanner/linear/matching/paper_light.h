#pragma once

#include <algorithm>
#include <array>
#include <span>

#include "scanner/imaging/least_squares.h"

namespace korvo::scanner {

// How light the paper of a symbol is and how much darker its ink: both may change evenly from one
// end to the other.
class PaperLight {
 public:
  PaperLight(float darkest, float lightest) : light_{lightest, 0, lightest - darkest, 0} {}

  // Where value `i` of so many lies, from -0.5 to 0.5.
  static float Along(int i, int count) {
    return static_cast<float>(i) / static_cast<float>(count) - 0.5f;
  }

  // How much of it is ink: 0 for paper, 1 for a bar.
  float InkOf(double grey, double along) const {
    const double white = light_[0] + light_[1] * along;
    return static_cast<float>((white - grey) / std::max(light_[2] + light_[3] * along, 4.0));
  }

  // By the grey values of the picture and the ink that is drawn there.
  void Fit(std::span<const float> grey, std::span<const float> drawn) {
    LeastSquares<4> fit;
    const int count = static_cast<int>(grey.size());
    for (int i = 0; i < count; ++i) {
      const float along = Along(i, count);
      fit.Add({1, along, -drawn[i], -drawn[i] * along}, grey[i]);
    }
    light_ = fit.Solve();
  }

 private:
  std::array<double, 4> light_;  // white and contrast in the middle, each with its slope
};

}  // namespace korvo::scanner
