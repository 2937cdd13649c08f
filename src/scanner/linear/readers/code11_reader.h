#pragma once

#include "scanner/linear/matching/linear_symbology.h"
#include "scanner/linear/matching/scan_line.h"

namespace korvo::scanner {

// USS Code 11.
struct Code11Symbology {
  static const TwoWidthSymbology& Instance();
};

// Two check characters end texts of ten characters and more, one or two shorter ones.
struct Code11Reader {
  static DecodeResultList Read(ScanLine& line);
};

}  // namespace korvo::scanner
