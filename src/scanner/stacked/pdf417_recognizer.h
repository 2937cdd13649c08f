#pragma once

#include <span>

#include "common/geometry.h"

namespace korvo::scanner {

class ScanContext;

// Reads the PDF417 and MicroPDF417 symbols of an image, truncated and Macro ones too.
struct Pdf417Recognizer {
  static void Process(ScanContext& context);

  // Looks once more, and harder, for symbols that are left: everywhere if nobody has read anything,
  // else where something is as dark as a symbol.
  static void ProcessHard(ScanContext& context);

  // Degrees, from the corners of a symbol, its top left one first: how far its left edge leans, to
  // whatever side. An upright symbol has 0, or 90 where it is higher than wide.
  static float SymbolAngle(std::span<const Point> corners);
};

}  // namespace korvo::scanner
