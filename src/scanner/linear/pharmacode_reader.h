#pragma once

#include "scanner/linear/scan_line.h"

namespace korvo::scanner {

// Bars are narrow or wide and all spaces alike; that is all there is to see of a Pharmacode.
struct PharmacodeSymbology {
  static constexpr int kFewestBars = 3, kMostBars = 16;
  // Least white before and after the symbol, in narrow bars.
  static constexpr int kQuietZone = 7;

  // The number of bars written as "N" and "W". From the right, the bar at place i counts 2^i where
  // it is narrow and twice that where it is wide.
  static Text BarsToText(TextView bars);
};

// Finds such bars and writes them as letters.
struct BarsOnlyScanEngine {
  static DecodeResultList Scan(const ScanLine& line);
};

// Reads only lines that were laid across located bars, and only from left to right: others miss a
// bar or see them backwards, and would give another number.
struct PharmacodeReader {
  static void Read(ScanLine& line);
};

}  // namespace korvo::scanner
