#pragma once

#include <optional>

#include "scanner/linear/scan_line.h"

namespace korvo::scanner {

// A GS1 DataBar symbol on a line.
struct DataBarSymbol {
  Text text;             // digits or bits, for the reader to make more of
  int lastRun = 0;       // the right guard's last bar
  float module = 0;      // in parts of a pixel
  bool isRight = false;  // by its check
};

struct DataBarSymbology {
  BarCodeReadType readType;
  // Runs of the shortest symbol, from the left guard's bar to the last bar.
  int runCount;
  // The symbol whose left guard's bar is run `first`.
  std::optional<DataBarSymbol> (*decodeRuns)(const ScanLine& line, int first);
};

namespace DataBarScanDriver {

// All symbols on the line, wrong ones left out unless the scan verifies nothing.
DecodeResultList Scan(const ScanLine& line, const DataBarSymbology& symbology);

}  // namespace DataBarScanDriver
}  // namespace korvo::scanner
