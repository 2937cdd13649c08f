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
// The same for one whose rings are known, in the scanned image.
std::optional<AztecSymbol> ReadBlurredAt(const AztecCentreCandidate& centre,
                                         const GrayImage& image);

}  // namespace AztecReader
}  // namespace korvo::scanner
