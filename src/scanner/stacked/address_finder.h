#pragma once

#include <vector>

#include "scanner/stacked/edge_lines.h"
#include "scanner/stacked/sightings.h"
#include "scanner/stacked/symbol_frame.h"

namespace korvo::scanner {

// Finds MicroPDF417 symbols by the row addresses at both ends.
namespace AddressFinder {

// Adds what looks like an address beside a codeword.
void Look(const EdgeLine& line, const GrayImage& image, SightingChains& chains);
// What lies between columns of them.
std::vector<SymbolFrame> Measure(const GrayImage& image, const std::vector<SightingChain>& chains);

}  // namespace AddressFinder
}  // namespace korvo::scanner
