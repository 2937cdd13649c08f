#pragma once

#include "scanner/linear/matching/linear_symbology.h"
#include "scanner/linear/matching/scan_line.h"

namespace korvo::scanner {

// AIM BC3. Start and stop are the letters A to D.
struct CodabarSymbology {
  static const TwoWidthSymbology& Instance();
};

// The letters at both ends are no part of the text. Throws ScanException for a symbol whose check
// character is to be verified: it has none.
struct CodabarReader {
  static DecodeResultList Read(ScanLine& line);
};

}  // namespace korvo::scanner
