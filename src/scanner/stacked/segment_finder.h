#pragma once

#include <functional>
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

// What lies between both ends, one for each way to look at it. Their edges run from the first to
// the last line; a module is a 60th of the width.
std::vector<SymbolFrame> Measure(const std::vector<std::vector<Sighting>>& chains);

}  // namespace SegmentFinder
}  // namespace korvo::scanner
