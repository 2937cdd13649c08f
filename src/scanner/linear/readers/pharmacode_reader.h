#pragma once

#include <optional>

#include "scanner/linear/matching/bars_only_scan_engine.h"

namespace korvo::scanner {

// Bars are narrow or wide and all spaces alike; that is all there is to see of a Pharmacode.
struct PharmacodeSymbology {
  static constexpr int kQuietZone = 7;  // in narrow bars

  static const BarsOnlySymbology& Instance();

  // The number of bars written as "N" and "W". From the right, the bar at place i counts 2^i where
  // it is narrow and twice that where it is wide.
  static Text BarsToText(TextView bars);
};

// Reads only lines that were laid across located bars, and only from left to right: others miss a
// bar or see them backwards, and would give another number.
struct PharmacodeReader {
  static DecodeResultList Read(ScanLine& line);
  // How wide the bars are that read as this number, in spaces, where all are alike. Of many, the
  // outermost don't count: something may have cut them.
  static std::optional<float> WidthOfAlikeBars(ScanLine& line, TextView number);
};

}  // namespace korvo::scanner
