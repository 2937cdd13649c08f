#pragma once

#include <functional>

#include "common/geometry.h"
#include "scanner/context/scan_context.h"

namespace korvo::scanner {

// Calls read(place) for each part of an image that is as dark as symbols are and has straight
// sides, with some paper around it. Results are left out.
void LookHarder(ScanContext& context, const std::function<void(const Rectangle& place)>& read);

}  // namespace korvo::scanner
