#pragma once

#include "scanner/linear/matching/linear_symbology.h"
#include "scanner/linear/matching/scan_line.h"

namespace korvo::scanner {

// AIM BC5. The characters are the symbol character values, 43 to 46 the four shifts.
struct Code93Symbology {
  static const MultiWidthSymbology& Instance();
};

// Reads symbols without shifts among their data.
struct Code93Reader {
  static DecodeResultList Read(ScanLine& line);
  // Whether there is a shift among these symbol character values.
  static bool HasMisplacedShift(TextView data);
};

// Reads full ASCII: a shift and the letter behind it stand for one character.
struct Code93ExtendedReader {
  static DecodeResultList Read(ScanLine& line);
};

}  // namespace korvo::scanner
