#pragma once

#include <vector>

#include "scanner/shapes/region_finder.h"

namespace korvo::scanner {

// Makes one place of those that hold parts of the same bars: a printer left out some rows, or a
// scratch, a shadow or blur lies between. The largest places come first.
void UniteDivided(const GrayImage& image, std::vector<BarPlace>& places);

}  // namespace korvo::scanner
