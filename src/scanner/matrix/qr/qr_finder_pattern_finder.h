#pragma once

#include <span>
#include <vector>

#include "scanner/imaging/gray_image.h"
#include "scanner/matrix/qr/finder_records.h"

// Puts finder patterns together to QR Codes.
namespace korvo::scanner::QrFinderPatternFinder {

// Triples that may be the corners of one symbol, the likeliest first. Each pattern may belong to
// several of them. Leaves out triples among the first `known` candidates.
std::vector<QrDetectorState> FindTriples(std::span<const FinderCandidate> candidates,
                                         size_t known = 0);

// Symbols that two finder patterns may belong to whose third one is damaged or covered. Its place
// follows from the others; the symbol must not be tilted much.
std::vector<QrDetectorState> FindPairs(std::span<const FinderCandidate> candidates);

// Counts the modules and places the corners, by the timing patterns and the alignment pattern in
// the corner that has no finder pattern. False where nothing there looks like a timing pattern.
bool EstimateCorners(QrDetectorState& state, const GrayImage& image);

}  // namespace korvo::scanner::QrFinderPatternFinder
