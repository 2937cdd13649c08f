#pragma once

#include <functional>

#include "common/geometry.h"
#include "scanner/context/scan_context.h"

namespace korvo::scanner {

// A part of an image that is as dark as symbols are and has straight sides.
struct DensePlace {
  Rectangle box;     // with room for what is left of a symbol's first and last row
  Rectangle around;  // with room for the ends of its rows, and for some paper behind them
};

// Calls read(place) for each of them. Results are left out.
void LookHarder(ScanContext& context, const std::function<void(const DensePlace& place)>& read);

}  // namespace korvo::scanner
