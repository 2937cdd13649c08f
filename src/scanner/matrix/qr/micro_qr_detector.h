#pragma once

#include <vector>

#include "scanner/imaging/gray_image.h"
#include "scanner/matrix/module_grid.h"
#include "scanner/matrix/qr/finder_records.h"

namespace korvo::scanner::MicroQrDetector {

constexpr int kFinderSize = 7;  // modules a side

// The grid of a finder pattern alone.
ModuleGrid GridOn(const FinderCandidate& finder);
// The modules that every symbol of this size has.
GrayImage FixedModules(int size);

struct MicroQrCandidate {
  ModuleGrid grid;
  float score;  // how well the timing patterns are seen
};

// Micro QR Codes that may have this finder pattern in their upper left corner, the likeliest first.
// Timing patterns run from there along the two edges of the symbol, and tell how large it is.
std::vector<MicroQrCandidate> Detect(const FinderCandidate& finder, const GrayImage& image);
// All that may have the finder pattern where this grid has it, however little of their timing
// patterns is seen, the likeliest first.
std::vector<MicroQrCandidate> GuessAll(const ModuleGrid& finder, const GrayImage& image);

}  // namespace korvo::scanner::MicroQrDetector
