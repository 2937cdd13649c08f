#pragma once

#include "scanner/linear/matching/linear_symbology.h"
#include "scanner/linear/matching/scan_line.h"

namespace korvo::scanner {

// ISO/IEC 16388. Start and stop are asterisks.
struct Code39StandardSymbology {
  static const TwoWidthSymbology& Instance();
};
struct Code39ExtendedSymbology {
  static const TwoWidthSymbology& Instance();
};

struct Code39StandardReader {
  // Leaves texts that look like full ASCII to its reader, where the scan asks for both.
  static DecodeResultList Read(ScanLine& line);
  // Whether a letter stands behind every shift, and there is one, before the last two characters:
  // there they may be a check character's doing. Those of medical products don't.
  static bool LooksFullAscii(TextView text);
};

// Reads full ASCII: a shift, "$", "%", "/" or "+", and the letter behind it stand for one
// character.
struct Code39ExtendedReader {
  static DecodeResultList Read(ScanLine& line);
  // Pairs without meaning stay as they are.
  static Text DecodeFullAscii(TextView text);
};

// German pharmaceutical numbers: a hyphen, six or seven digits and a check digit. Old labels may
// lack the hyphen.
struct PznReader {
  static DecodeResultList Read(ScanLine& line);
};

// Vehicle identification numbers (ISO 3779), an I before them left out. Their check character
// stands in their midst and stays there.
struct VinReader {
  static DecodeResultList Read(ScanLine& line);
};

}  // namespace korvo::scanner
