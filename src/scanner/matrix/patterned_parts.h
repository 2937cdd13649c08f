#pragma once

#include <utility>

#include "scanner/context/scan_context.h"

namespace korvo::scanner {

// What read(part) finds in the patterned parts of an image, with its corners where they lie in the
// whole.
template <typename Read>
auto ReadPatternedParts(ScanContext& context, Read read) {
  decltype(read(context)) symbols;
  context.VisitPatterned([&](ScanContext& part, PointF place) {
    for (auto& symbol : read(part)) {
      for (PointF& corner : symbol.corners) corner = corner + place;
      symbols.push_back(std::move(symbol));
    }
  });
  return symbols;
}

}  // namespace korvo::scanner
