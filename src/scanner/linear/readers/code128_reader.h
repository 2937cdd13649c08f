#pragma once

#include "scanner/linear/matching/linear_symbology.h"
#include "scanner/linear/matching/scan_line.h"

namespace korvo::scanner {

// ISO/IEC 15417. The characters are the symbol character values.
struct Code128Symbology {
  static const MultiWidthSymbology& Instance();
};

// Reads Code 128, and does for the symbologies built on it what they share.
namespace Code128Reader {

DecodeResultList Read(ScanLine& line);

// The symbols of the line whose check character is right, their text decoded: function characters
// stand in it as symbology/function_characters.h has them.
DecodeResultList CollectCandidates(ScanLine& line, const MultiWidthSymbology& symbology);

// How callers see function characters: a leading FNC1 as "]C1", a later one as U+001D.
Text ApplyFnc1Rule(Text text);

}  // namespace Code128Reader
}  // namespace korvo::scanner
