#pragma once

#include <vector>

#include "scanner/imaging/block_threshold.h"

namespace korvo::scanner {

// The parts of a page that even paper separates from each other, such as its labels and pictures,
// with a little of that paper around them.
std::vector<Rectangle> FindIslands(const GrayFilters::BlockContrast& page);

}  // namespace korvo::scanner
