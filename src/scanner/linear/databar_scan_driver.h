#pragma once

#include <optional>
#include <span>
#include <vector>

#include "scanner/linear/databar_reading.h"
#include "scanner/linear/module_equalizer.h"
#include "scanner/linear/scan_line.h"

namespace korvo::scanner {

// A GS1 DataBar symbol on a line.
struct DataBarSymbol {
  Text text;             // digits or bits, for the reader to make more of
  int lastRun = 0;       // the right guard's last bar
  float module = 0;      // in units of the edges
  bool isRight = false;  // by its check
};

using DataBarShape = std::vector<ModuleEqualizer::Module>;

// Of the parts between the guards.
DataBarShape ShapeOf(std::span<const DataBarReading::Part> parts);

struct DataBarSymbology {
  BarCodeReadType readType;
  // Runs of the shortest symbol, from the left guard's bar to the last bar.
  int runCount;
  // Symbols of each length, the shortest first: what is known of their modules, from the one to the
  // other.
  std::vector<DataBarShape> shapes;
  // The symbol whose left guard's bar is run `first`, between edges as DataBarReading takes them.
  std::optional<DataBarSymbol> (*decodeRuns)(std::span<const int> edges, int first);
};

namespace DataBarScanDriver {

// All symbols on the line, wrong ones left out unless the scan verifies nothing.
DecodeResultList Scan(const ScanLine& line, const DataBarSymbology& symbology);

}  // namespace DataBarScanDriver
}  // namespace korvo::scanner
