#pragma once

#include <optional>

#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// The ring around the core of an Aztec symbol. It has marks in its corners, which tell how the
// symbol is turned, and the mode message between them.
struct AztecModeRing {
  int rotation = 0;  // quarter turns clockwise from the symbol to the core as it was seen
  int message = 0;

  // Of all rings that there are the one that looks most like the outermost of `core`, where the
  // plainest of its modules agree. They are as AztecSymbolCandidate takes them.
  static std::optional<AztecModeRing> Read(const GrayImage& core, bool isCompact);
};

}  // namespace korvo::scanner
