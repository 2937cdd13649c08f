#pragma once

#include <iterator>

#include "scanner/linear/matching/scan_line.h"

// Symbols that carry their data in the widths of their bars alone, with equal spaces between them.
namespace korvo::scanner {

struct BarsOnlySymbology {
  BarCodeReadType readType{};
  int minBars = 0, maxBars = 0;
  float quietZoneRatio = 0;  // least white before and after the symbol, in narrow bars

  // A line may end between the bars and the end of the quiet zone: what lies behind, the image must
  // tell.
  bool HasQuietZone(const ScanLine& line, int run, float narrowBar) const {
    const bool isCut = run == 0 || run + 1 == std::ssize(line.GetRuns());
    return (isCut && !line.IsEnd(run)) || line.GetRuns()[run] >= quietZoneRatio * narrowBar;
  }
};

namespace BarsOnlyScanEngine {

// All symbols of the line, from left to right, as one letter for each bar: "N" is narrow, "W" wide.
DecodeResultList Scan(const ScanLine& line, const BarsOnlySymbology& symbology);

}  // namespace BarsOnlyScanEngine
}  // namespace korvo::scanner
