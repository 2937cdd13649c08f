#pragma once

#include "scanner/linear/matching/linear_symbology.h"
#include "scanner/linear/matching/scan_line.h"

namespace korvo::scanner {

// Bars tell the digits, narrow spaces part them.
struct Standard2of5Symbology {
  static const TwoWidthSymbology& Instance();
};
struct Iata2of5Symbology {
  static const TwoWidthSymbology& Instance();
};
// Bars and spaces tell a digit together.
struct Matrix2of5Symbology {
  static const TwoWidthSymbology& Instance();
};

struct Standard2of5Reader {
  static DecodeResultList Read(ScanLine& line);
};
struct Iata2of5Reader {
  static DecodeResultList Read(ScanLine& line);
};
struct Matrix2of5Reader {
  static DecodeResultList Read(ScanLine& line);
};

// Four bits a digit.
struct MsiSymbology {
  static const TwoWidthSymbology& Instance();
};
struct MsiReader {
  static DecodeResultList Read(ScanLine& line);
};

}  // namespace korvo::scanner
