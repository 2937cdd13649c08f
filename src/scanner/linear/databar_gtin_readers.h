#pragma once

#include "scanner/linear/databar_scan_driver.h"

namespace korvo::scanner {

// GS1 DataBar Omnidirectional and Truncated, which differ in height only.
struct DataBarOmniSymbology {
  static const DataBarSymbology& Instance();
};

// Reads a GTIN as "(01)" and thirteen digits, the check digit apart.
struct DataBarOmniReader {
  static void Read(ScanLine& line);
};

// GS1 DataBar Limited.
struct DataBarLimitedSymbology {
  static const DataBarSymbology& Instance();
};

// The same for numbers that begin with 0 or 1.
struct DataBarLimitedReader {
  static void Read(ScanLine& line);
};

}  // namespace korvo::scanner
