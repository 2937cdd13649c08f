#pragma once

#include "scanner/linear/matching/linear_symbology.h"
#include "scanner/linear/matching/scan_line.h"

// The smaller relatives of EAN-13 (ISO/IEC 15420). Check digits go to the check text.
namespace korvo::scanner {

// The characters are the digits, plus 10 in the right half.
struct Ean8Symbology {
  static const EanUpcSymbology& Instance();
};

struct Ean8Reader {
  static DecodeResultList Read(ScanLine& line);
};

// An EAN-13 symbol that begins with 0.
struct UpcaSymbology {
  static const EanUpcSymbology& Instance();
};

// Reads twelve digits, that 0 left out.
struct UpcaReader {
  static DecodeResultList Read(ScanLine& line);
};

// Six digits of a UPC-A number whose zeros are left out. The characters are the digits, plus 10 in
// number set B.
struct UpceSymbology {
  static const MultiWidthSymbology& Instance();
};

// Reads the number system, 0 or 1, and the six digits. Where no check digits are verified, the
// number system is left out and the check digit follows.
struct UpceReader {
  static DecodeResultList Read(ScanLine& line);
};

}  // namespace korvo::scanner
