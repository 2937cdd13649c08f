#pragma once

#include "scanner/linear/matching/linear_symbology.h"
#include "scanner/linear/matching/scan_line.h"

// The numbers of books, periodicals and printed music, which EAN-13 symbols carry behind a prefix
// of their own.
namespace korvo::scanner {

struct IsbnSymbology {
  static const EanUpcSymbology& Instance();
};
struct IssnSymbology {
  static const EanUpcSymbology& Instance();
};
struct IsmnSymbology {
  static const EanUpcSymbology& Instance();
};

// Reads the first twelve digits of numbers that begin with 978 or 979.
struct IsbnReader {
  static DecodeResultList Read(ScanLine& line);
  static bool HasPrefix(TextView number);
};

// Reads the ISSN itself, seven digits and its own check character, from symbols that begin with
// 977. The check text holds the symbol's check digit.
struct IssnReader {
  static DecodeResultList Read(ScanLine& line);
  static bool HasPrefix(TextView number);
  // The two digits behind the ISSN tell the price or variant.
  static Text ToIssnText(TextView number);
};

// Reads the first twelve digits of numbers that begin with 9790.
struct IsmnReader {
  static DecodeResultList Read(ScanLine& line);
  static bool HasPrefix(TextView number);
};

}  // namespace korvo::scanner
