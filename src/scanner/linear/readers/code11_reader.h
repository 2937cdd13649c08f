#pragma once

#include "scanner/linear/matching/linear_symbology.h"
#include "scanner/linear/matching/scan_line.h"

namespace korvo::scanner {

// USS Code 11.
struct Code11Symbology {
  static const TwoWidthSymbology& Instance();
};

// One check character ends short texts, two end those of eleven characters and more.
struct Code11Reader {
  static DecodeResultList Read(ScanLine& line);
};

}  // namespace korvo::scanner
