#pragma once

#include "scanner/linear/matching/linear_symbology.h"
#include "scanner/linear/matching/scan_line.h"

namespace korvo::scanner::LinearScanEngine {

// All symbols of this symbology on the line, from left to right. Their text holds the codes of the
// data patterns between start and stop, their start and stop characters those of the guards;
// nothing is checked yet but the bars and the quiet zones. Readers turn the codes into text, verify
// the check characters and report the results to the line.
DecodeResultList Scan(ScanLine& line, const TwoWidthSymbology& symbology);
DecodeResultList Scan(ScanLine& line, const MultiWidthSymbology& symbology);
DecodeResultList Scan(ScanLine& line, const EanUpcSymbology& symbology);

}  // namespace korvo::scanner::LinearScanEngine
