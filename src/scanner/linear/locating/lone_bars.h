#pragma once

#include <vector>

#include "scanner/context/image_view.h"
#include "scanner/shapes/region_finder.h"

namespace korvo::scanner {

// Where a computer drew a few upright or lying bars with equal spaces and paper on both sides, as
// Pharmacodes and Patch Codes have them. They are too small to be found by their edges where much
// else stands around them. None in photographs.
std::vector<BarPlace> FindLoneBars(const ImageView& view);

}  // namespace korvo::scanner
