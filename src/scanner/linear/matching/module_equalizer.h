#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "scanner/linear/matching/sample_sequence.h"

namespace korvo::scanner {

// Tells the modules of a symbol whose bars run into each other, because the picture is blurred,
// small or noisy, so that they have no runs to measure any more. Each module darkens its
// neighbours, too: of all rows of modules the equalizer takes the one that would look most like the
// picture, and learns from it how light, blurred and bent the picture is.
class ModuleEqualizer {
 public:
  struct Reading {
    std::vector<uint8_t> modules;  // 1 is dark
    // How sure the most doubtful module is: by how many standard deviations the picture would have
    // to be wrong.
    float certainty = 0;
  };

  // Grey values across the bars.
  explicit ModuleEqualizer(std::span<const uint8_t> samples) : line_(samples) {}

  enum class Module : uint8_t { Light, Dark, Unknown };

  // How much lighter the known light modules are than the dark ones, in levels of grey, where the
  // symbol lies between these pixels. It takes next to no time.
  float Likeness(std::span<const Module> symbol, double begin, double end) const;

  // The symbol between about these pixels, where some modules are known and the others are not.
  // None where it looks unlike any.
  std::optional<Reading> Read(std::span<const Module> symbol, double begin, double end) const;

 private:
  SampleSequence line_;
};

}  // namespace korvo::scanner
