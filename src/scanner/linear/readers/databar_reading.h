#pragma once

#include <array>
#include <optional>
#include <span>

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

  // Characters have eight or fourteen elements. Of a finder or check pattern the two elements that
  // come last in its own order are always narrow.
  struct Part {
    int elements, modules;
    enum Narrow { Anywhere, First, Last } narrow = Anywhere;
  };

  // `edges` tells where each run begins, the first one light, and where the last one ends. Run
  // `first` is the left guard's bar.
  DataBarReading(std::span<const int> edges, int first)
      : edges_(edges), guard_(first), position_(first + 1) {}

  // Whether the symbol can begin with these parts. They tell how its modules shrink or grow on
  // the way, as they do on paper seen at an angle.
  bool BeginsWith(std::span<const Part> parts);

  // Whether the guards can stand around these parts, which are the whole symbol. A look at three
  // runs spares most places the search for characters, and tells how wide the outermost bars may
  // be.
  bool MayHaveGuards();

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

  // Whether a line of so many modules stands around the symbol, and paper around that.
  bool IsFramed(float line) const;
  // Whether the next runs are as wide as the part should be.
  bool CanBe(const Part& part) const;
  // Of its modules, in units of the edges.
  float SizeAt(int position, const Part& part) const;
  // The next runs, in modules.
  Measured ToModules(const Part& part, Direction direction) const;
  void Take(const Part& part, float inkSpread);
  // Of a module from one to the next, as a part of its size.
  float Growth() const;
  float Sign(const Part& part, Direction direction) const;

  // Whether there are so many more runs, and white behind them.
  bool HasRuns(int count) const { return position_ + count + 1 < std::ssize(edges_); }
  int Width(int run) const { return edges_[run + 1] - edges_[run]; }
  bool IsNarrow(int run, float module) const;

  std::span<const int> edges_;
  int guard_, position_;
  float module_ = 0;  // where the last part was, in units of the edges; 0 while unknown
  // The sizes of modules in the first parts, and where those have their middles.
  struct Size {
    int middle;
    float module;
  };
  std::array<Size, 6> sizes_{};
  int known_ = 0, taken_ = 0;  // of the parts
  int end_ = 0;                // the run behind them
  float mostWider_ = 1;        // than a module an outermost bar may be
  float inkSpread_ = 0;        // how much wider than printed the bars are, in modules
};

}  // namespace korvo::scanner
