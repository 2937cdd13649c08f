#pragma once

#include "scanner/linear/matching/linear_symbology.h"
#include "scanner/linear/matching/scan_line.h"

namespace korvo::scanner {

// The digits of number set A, 0 to 9, and those of set B, 10 to 19.
BarPatternList EanDigitsOfBothSets();

// ISO/IEC 15420. The characters are the digits, plus 10 in number set B and plus 20 in set C.
struct Ean13Symbology {
  static const EanUpcSymbology& Instance();
};

// Reads EAN-13, and does for the symbologies of its family what they share.
namespace Ean13Reader {

DecodeResultList Read(ScanLine& line);

// The symbols of the line as thirteen digits, the first one deduced from the number sets of the
// left half.
DecodeResultList ScanAndDeduce(ScanLine& line, const EanUpcSymbology& symbology);

// Splits the last digit off into the check text where it is right.
bool VerifyCheckDigit(DecodeResult& candidate);
// Those that pass.
DecodeResultList KeepVerified(DecodeResultList candidates);

}  // namespace Ean13Reader
}  // namespace korvo::scanner
