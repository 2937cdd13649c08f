#pragma once

#include <optional>
#include <span>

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

struct DataBarSymbology {
  BarCodeReadType readType;
  // Runs of the shortest symbol, from the left guard's bar to the last bar.
  int runCount;
  // How wide symbols can be from the one to the other, in modules.
  std::span<const int> moduleCounts;
  // The symbol whose left guard's bar is run `first`, between edges as DataBarReading takes them.
  std::optional<DataBarSymbol> (*decodeRuns)(std::span<const int> edges, int first);
  // Whether a blurred symbol may begin at this pixel with modules of that size: a quick look that
  // spares most places a closer one. May be left out.
  bool (*canBegin)(const SampleSequence& picture, double begin, double module) = nullptr;
};

namespace DataBarScanDriver {

// All symbols on the line, wrong ones left out unless the scan verifies nothing.
DecodeResultList Scan(const ScanLine& line, const DataBarSymbology& symbology);

}  // namespace DataBarScanDriver
}  // namespace korvo::scanner
