#pragma once

#include <optional>
#include <vector>

#include "scanner/coding/eci_bytes.h"
#include "scanner/context/scan_context.h"
#include "scanner/imaging/perspective.h"
#include "scanner/matrix/aztec/aztec_detector.h"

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

// The one around this centre, if it stands upright and a computer drew it: however small its
// modules are, or how they were rounded to pixels.
//
// Takes the modules that it looks at from `effort`, and stops where none is left.
std::optional<AztecSymbol> ReadUnmixed(const GrayImage& image, const AztecCentreCandidate& centre,
                                       int& effort);

}  // namespace AztecReader
}  // namespace korvo::scanner
