#pragma once

#include "scanner/linear/matching/linear_symbology.h"
#include "scanner/linear/matching/scan_line.h"

// Interleaved 2 of 5 and what is built on it. All have the same bars; they differ in how many
// digits they have and in their check digits.
namespace korvo::scanner {

// ISO/IEC 16390. A character is a pair of digits, one in the bars and one in the spaces; its code
// is their number, 0 to 99.
struct Interleaved2of5Symbology {
  static const TwoWidthSymbology& Instance();
};
struct Itf14Symbology {
  static const TwoWidthSymbology& Instance();
};
struct Itf6Symbology {
  static const TwoWidthSymbology& Instance();
};

struct Interleaved2of5Reader {
  static DecodeResultList Read(ScanLine& line);
  static Text PairsToDigits(TextView pairs);
};

// Fourteen digits whose last one is right; any even number where Interleaved 2 of 5 is not asked
// for.
struct Itf14Reader {
  static DecodeResultList Read(ScanLine& line);
};
// Six digits without a check digit.
struct Itf6Reader {
  static DecodeResultList Read(ScanLine& line);
};

// Twelve and fourteen digits; symbols of other lengths are reported as Interleaved 2 of 5.
struct DeutschePostIdentcodeReader {
  static DecodeResultList Read(ScanLine& line);
};
struct DeutschePostLeitcodeReader {
  static DecodeResultList Read(ScanLine& line);
};

struct ItalianPost25Reader {
  static DecodeResultList Read(ScanLine& line);
};
struct OpcReader {
  static DecodeResultList Read(ScanLine& line);
};

}  // namespace korvo::scanner
