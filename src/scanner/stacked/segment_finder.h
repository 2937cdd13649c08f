#pragma once

#include <vector>

#include "scanner/stacked/edge_lines.h"
#include "scanner/stacked/sightings.h"
#include "scanner/stacked/symbol_frame.h"

namespace korvo::scanner {

// Finds what has straight ends with paper beside them, as MicroPDF417 symbols have, whatever stands
// between.
namespace SegmentFinder {

// Adds the groups of bars on a line that stand farther from others than from each other.
void Look(const EdgeLine& line, SightingChains& chains);

// What lies between both ends, once for each number of columns that a MicroPDF417 symbol there may
// have, and once more upside down. The highest first.
std::vector<SymbolFrame> Measure(const std::vector<SightingChain>& chains);

}  // namespace SegmentFinder
}  // namespace korvo::scanner
