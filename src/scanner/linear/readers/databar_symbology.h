#pragma once

#include <optional>
#include <span>
#include <vector>

#include "scanner/linear/matching/module_equalizer.h"
#include "scanner/linear/matching/scan_line.h"
#include "scanner/linear/readers/databar_reading.h"

namespace korvo::scanner {

// A GS1 DataBar symbol on a line.
struct DataBarSymbol {
  Text text;         // digits or bits, for PostProcessText to make more of
  int lastRun = 0;   // the right guard's last bar
  float module = 0;  // in units of the edges
  int check = 0;     // what the symbol tells
  int sum = 0;       // what its characters give

  bool VerifyCheck() const { return check == sum; }
};

// What the readers know of one kind of GS1 DataBar.
class DataBarSymbology {
 public:
  // What all symbols of one length share, from the left guard's bar to the last bar.
  using Shape = std::vector<ModuleEqualizer::Module>;

  virtual ~DataBarSymbology() = default;

  virtual BarCodeReadType ReadType() const = 0;
  // The symbol whose left guard's bar is run `first`, between edges as DataBarReading takes them.
  virtual std::optional<DataBarSymbol> DecodeRuns(std::span<const int> edges, int first) const = 0;
  // The one of this shape that the picture shows between about these pixels, where runs tell
  // nothing. Only a certain one whose check is right.
  std::optional<DataBarSymbol> Recognize(const ModuleEqualizer& picture, const Shape& shape,
                                         double begin, double end) const;
  DecodeResult ToResult(DataBarSymbol symbol, int firstRun, int lastRun) const;
  // What a symbol's digits or bits say. Throws ScanException for what has no meaning.
  virtual Text PostProcessText(TextView text) const = 0;

  // Of the shortest symbol, beginning with the light before it, whose first space is part of that.
  static constexpr int ElementPairCount() { return 23; }
  static constexpr int RunCount() { return 2 * ElementPairCount() + 1; }

  // The shortest first.
  const std::vector<Shape>& Shapes() const { return shapes_; }
  // How many bars and spaces each of them has.
  const std::vector<int>& RunsOfShapes() const { return runs_; }
  // Whether a symbol may begin at this run, by the widths of what all of them begin with.
  bool MayBegin(std::span<const int> edges, int first) const {
    return DataBarReading(edges, first).BeginsWith(begin_);
  }

 protected:
  using Parts = std::vector<DataBarReading::Part>;

  // By what stands between the guards of each shape.
  explicit DataBarSymbology(std::span<const Parts> shapes);

 private:
  std::vector<Shape> shapes_;
  std::vector<int> runs_;
  Parts begin_;
};

}  // namespace korvo::scanner
