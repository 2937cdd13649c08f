#pragma once

#include "scanner/linear/matching/scan_line.h"

// Parcel numbers of the posts in Code 128. Symbols with other texts are reported as Code 128.
namespace korvo::scanner {

// Reads parcel numbers, 18 digits that begin with 99, and registered items, "RM123456785CH". The
// latter's check digit (UPU S10) stays in the text, too; a wrong one reads nothing.
struct SwissPostParcelReader {
  static DecodeResultList Read(ScanLine& line);
};

// Reads the 29 characters of an eParcel article.
struct AustralianPosteParcelReader {
  static DecodeResultList Read(ScanLine& line);
};

}  // namespace korvo::scanner
