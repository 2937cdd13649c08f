#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "scanner/linear/sample_sequence.h"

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

  // The symbol of so many modules, dark ones first and last, between about these pixels. None
  // where it looks unlike any.
  std::optional<Reading> Read(int modules, double begin, double end) const;

  const SampleSequence& Line() const { return line_; }

 private:
  SampleSequence line_;
};

}  // namespace korvo::scanner
