#pragma once

#include "scanner/linear/matching/linear_symbology.h"
#include "scanner/linear/matching/scan_line.h"

namespace korvo::scanner {

// The add-ons of two and five digits that stand to the right of EAN and UPC symbols (ISO/IEC
// 15420). Each digit but the last forms a character with the delineator behind it; the last one is
// the stop pattern. The characters are the digits, plus 10 in number set B.
struct SupplementSymbology {
  static const MultiWidthSymbology& TwoDigits();
  static const MultiWidthSymbology& FiveDigits();
};

// Reads add-ons as results of their own. Those that do not stand behind a symbol of the same size
// must look more like one. Their number sets are verified like check digits.
struct SupplementReader {
  static DecodeResultList Read(ScanLine& line);
};

}  // namespace korvo::scanner
