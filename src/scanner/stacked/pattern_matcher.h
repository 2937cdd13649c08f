#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "symbology/element_patterns.h"

namespace korvo::scanner {

inline constexpr int kMostModules = 19;  // of a pattern, and one before it

// How dark each of a pattern's modules is: larger is darker. What follows them is not looked at.
using Modules = std::array<float, kMostModules>;

struct LikelyPattern {
  int pattern = -1;
  float score = 0;   // 1 is perfect
  float second = 0;  // of the best one but this

  // From 0, where another pattern does as well, to 1: how much of what the other one leaves
  // unexplained this one explains.
  float Certainty() const { return 1 - (1 - score * score) / std::max(1 - second * second, 1e-6f); }
};

// How bars look in an image.
struct Print {
  double blur;       // the standard deviation, in modules
  float spread = 0;  // modules that ink has made them wider, as many on both sides together
};

// A pattern of bars and spaces as a blurred image shows it: by how dark each module is.
class BlurredPattern {
 public:
  // A guard begins with one more module, of what is light before it: its first bar is so wide that
  // nothing else tells where it begins.
  enum Kind { kCodeword, kStart, kStop };
  // Before the pattern it is light, behind it dark, or light behind a stop pattern.
  BlurredPattern(symbology::Widths pattern, const Print& print, Kind kind = kCodeword);

  const Modules& Values() const { return values_; }
  // How like the pattern they are: at most 1.
  float Score(const Modules& modules) const;

 private:
  int modules_;
  Modules values_{};  // their mean is 0, and the sum of their squares 1
};

// Many patterns of as many modules, to be compared at once.
class PatternSet {
 public:
  PatternSet(std::span<const symbology::Widths> patterns, const Print& print);

  LikelyPattern Match(const Modules& modules) const;
  // How like one of them they are, as BlurredPattern::Score() has it.
  float Score(int pattern, const Modules& modules) const;
  // How strongly they show it: paper beside it makes no difference to its score.
  float Ink(int pattern, const Modules& modules) const;

 private:
  int modules_;
  size_t count_, blocks_;
  std::vector<float> values_;     // by pattern and module
  std::vector<int16_t> rounded_;  // by block of patterns, module and pattern
};

// What PDF417 and MicroPDF417 symbols are made of, for each of some degrees of blur, and once more
// as printers draw it who blacken each pixel that a bar touches.
namespace StackedPatterns {

inline constexpr int kBlurs = 6, kFat = kBlurs, kPrints = kBlurs + 1;
constexpr Print PrintOf(int number) {
  return number == kFat ? Print{0.15, 0.4f} : Print{0.15 + 0.15 * number};
}

const BlurredPattern& Start(int blur);
const BlurredPattern& Stop(int blur);
// Of table 0 to 2.
const PatternSet& Codewords(int blur, int table);
const PatternSet& OuterAddresses(int blur);  // of MicroPDF417 rows
// Of Code 16K rows. All but the first guard are as if bars were spaces.
const PatternSet& Code16KGuards(int blur);
const PatternSet& Code16KCharacters(int blur);

}  // namespace StackedPatterns
}  // namespace korvo::scanner
