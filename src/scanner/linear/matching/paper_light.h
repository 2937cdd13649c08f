#pragma once

#include <algorithm>
#include <array>
#include <span>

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
  void Fit(std::span<const float> grey, std::span<const float> drawn);

 private:
  std::array<double, 4> light_;  // white and contrast in the middle, each with its slope
};

}  // namespace korvo::scanner
