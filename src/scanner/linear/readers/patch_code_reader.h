#pragma once

#include "scanner/linear/matching/scan_line.h"

namespace korvo::scanner {

// Patch Codes part stacks of paper for a document scanner: four bars along the edge of a sheet, two
// of them wide. They are called "1", "2", "3", "4", "T" and "6".
struct PatchCodeReader {
  // Names them as they look from left to right, or from above.
  static DecodeResultList Read(ScanLine& line);
  // Whether these bars of the line are one.
  static bool IsSymbol(const ScanLine& line, int firstBar, int lastBar);
  // Two pairs are mirror images of each other. Which edge of the image the bars lie along tells how
  // the sheet is turned: the angle becomes 0, 90, 180 or 270, and the name that of the upright
  // sheet. In the middle of an image nothing tells.
  static void Orient(DecodeResult& result, Size image);
};

}  // namespace korvo::scanner
