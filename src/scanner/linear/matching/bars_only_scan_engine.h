#pragma once

#include "scanner/linear/matching/scan_line.h"

// Symbols that carry their data in the widths of their bars alone, with equal spaces between them.
namespace korvo::scanner {

// Whether nothing but dust stands beside the bars, from the space `run` on away from them: `step`
// is 1 or -1. A line may end before the quiet zone does: what lies behind, the image must tell.
// Where that ends, too, `atBorder` is wide enough.
bool HasQuietZone(const ScanLine& line, int run, int step, float width, float narrowBar,
                  float atBorder);

struct BarsOnlySymbology {
  BarCodeReadType readType{};
  int minBars = 0, maxBars = 0;
  float quietZoneRatio = 0;  // least white before and after the symbol, in narrow bars
};

namespace BarsOnlyScanEngine {

// All symbols of the line, from left to right, as one letter for each bar: "N" is narrow, "W" wide.
DecodeResultList Scan(const ScanLine& line, const BarsOnlySymbology& symbology);

}  // namespace BarsOnlyScanEngine
}  // namespace korvo::scanner
