#pragma once

#include <algorithm>

#include "scanner/linear/matching/scan_line.h"

// Symbols that carry their data in the widths of their bars alone, with equal spaces between them.
namespace korvo::scanner {

struct BarsOnlySymbology {
  BarCodeReadType readType{};
  int minBars = 0, maxBars = 0;
  float quietZoneRatio = 0;  // least white before and after the symbol, in narrow bars

  bool HasQuietZones(int before, int after, float narrowBar) const {
    return std::min(before, after) >= quietZoneRatio * narrowBar;
  }
};

namespace BarsOnlyScanEngine {

// All symbols of the line, from left to right, as one letter for each bar: "N" is narrow, "W" wide.
DecodeResultList Scan(const ScanLine& line, const BarsOnlySymbology& symbology);

}  // namespace BarsOnlyScanEngine
}  // namespace korvo::scanner
