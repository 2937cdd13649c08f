#pragma once

#include "scanner/linear/matching/linear_symbology.h"
#include "scanner/linear/matching/scan_line.h"

namespace korvo::scanner {

// Code 128 that begins with FNC1.
struct Gs1Code128Symbology {
  static const MultiWidthSymbology& Instance();
};

// Reads GS1-128 as element strings, "(01)04012345123456(10)ABC", and tells by them what it is: a
// single GTIN is an EAN-14 or, in scans for SCC-14 or all types, an SCC-14, a single serial
// shipping container code an SSCC-18. Symbols without GS1 data are reported as Code 128.
struct Gs1Code128FamilyReader {
  static DecodeResultList Read(ScanLine& line);
};

}  // namespace korvo::scanner
