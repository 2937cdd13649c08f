#pragma once

#include <array>
#include <initializer_list>
#include <optional>
#include <span>

#include "scanner/linear/scan_line.h"
#include "symbology/databar.h"

namespace korvo::scanner {

// Follows a GS1 DataBar symbol along its runs and learns about its print as it goes. There are
// thousands of characters and no pattern to tell them apart, but it is known where each one ends:
// its modules are shared out to its elements as near to the measured widths as the standard allows.
class DataBarReading {
 public:
  // Widths in modules, in the order in which the standard numbers the elements.
  using Widths = symbology::DataBarWidths;
  // The parts right of a finder are read towards it.
  enum class Direction { Forward, Backward };

  struct Part {
    int elements, modules;
  };

  // `first` is the run of the left guard's bar.
  DataBarReading(const ScanLine& line, int first)
      : line_(line), guard_(first), position_(first + 1) {}

  // Whether the runs from here on can be parts of these numbers of modules.
  bool CanBe(std::initializer_list<Part> parts) const;

  // Nothing where the runs are too far from any character, or as near to another.
  std::optional<Widths> CharacterWidths(const symbology::DataBarCharacterSet& set,
                                        Direction direction);
  // The place of the nearest of these patterns, all equally wide.
  std::optional<int> PatternIndex(std::span<const symbology::Widths> patterns,
                                  Direction direction = Direction::Forward);
  // Whether the guards, the next elements and the bar before the first character, are one module
  // wide each.
  bool TakeGuards(int elements);

  // The next run.
  int Position() const { return position_; }
  float Module() const { return module_; }

 private:
  using Measured = std::array<float, symbology::kMostDataBarElements>;

  // The next runs, in modules.
  Measured Measure(const Part& part, Direction direction) const;
  void Take(const Part& part, float inkSpread);
  float Sign(const Part& part, Direction direction) const;

  bool IsNarrow(int run) const;

  const ScanLine& line_;
  int guard_, position_;
  float module_ = 0;     // in parts of a pixel, 0 while unknown
  float inkSpread_ = 0;  // how much wider than printed the bars are, in modules
};

}  // namespace korvo::scanner
