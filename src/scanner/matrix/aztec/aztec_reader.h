#pragma once

#include <vector>

#include "scanner/coding/eci_bytes.h"
#include "scanner/context/scan_context.h"
#include "scanner/imaging/perspective.h"
#include "scanner/matrix/drawn_squares.h"
#include "scanner/matrix/symbol_attempt.h"

namespace korvo::scanner {

struct AztecSymbol {
  EciBytes text;
  PointQuad corners{};  // clockwise from the top left one
};

namespace AztecReader {

// All Aztec symbols of a scanned image; fewer where its time is up.
std::vector<AztecSymbol> ReadAll(ScanContext& context);
// Those whose modules are too small or blurred for that. Takes longer.
std::vector<AztecSymbol> ReadBlurred(ScanContext& context);

// The one around these rings, which a computer drew: however small its modules are.
//
// Takes the modules that it looks at from `effort`, and stops where none is left.
SymbolAttempt<AztecSymbol> ReadUnmixed(const GrayImage& image, const DrawnSquares::Place& rings,
                                       int& effort);

}  // namespace AztecReader
}  // namespace korvo::scanner
