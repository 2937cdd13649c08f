#pragma once

#include <vector>

#include "scanner/coding/eci_bytes.h"
#include "scanner/context/scan_context.h"
#include "scanner/imaging/perspective.h"

namespace korvo::scanner {

struct DataMatrixSymbol {
  EciBytes text;
  // Round the symbol: top right, top left, bottom left (where the solid edges meet), bottom right.
  PointQuad corners{};
};

namespace DataMatrixReader {

// All Data Matrix symbols of a scanned image; fewer where its time is up.
std::vector<DataMatrixSymbol> ReadAll(ScanContext& context);
// For pictures that showed nothing to any reader: a pale symbol that stands alone, and whatever is
// noisy, tiny or blurred where one was cut out.
std::vector<DataMatrixSymbol> ReadHard(ScanContext& context);

}  // namespace DataMatrixReader
}  // namespace korvo::scanner
