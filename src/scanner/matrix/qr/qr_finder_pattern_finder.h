#pragma once

#include <span>
#include <vector>

#include "scanner/imaging/gray_image.h"
#include "scanner/matrix/qr/finder_records.h"

// Puts finder patterns together to QR Codes.
namespace korvo::scanner::QrFinderPatternFinder {

// Finder patterns that may belong to one symbol: three, or two where the third one is damaged or
// covered and its place follows from them.
struct FinderGroup {
  const FinderCandidate *corner, *second, *third;  // the last may be null
  float doubt;
};

// The likeliest come first, and each pattern may belong to several of them. The candidates must
// outlive them.
//
// Leaves out triples among the first `known` candidates, and with a higher `step` all that don't
// have one of each so many candidates at their corner.
std::vector<FinderGroup> FindTriples(std::span<const FinderCandidate> candidates, size_t known = 0,
                                     size_t step = 1);
// For symbols that are not tilted much.
std::vector<FinderGroup> FindPairs(std::span<const FinderCandidate> candidates);

// The symbols that they may belong to, as EstimateCorners takes them.
std::vector<QrDetectorState> Arrange(const FinderGroup& group);

// Counts the modules and places the corners, by the timing patterns and the alignment pattern in
// the corner that has no finder pattern. False where nothing there looks like a symbol's patterns;
// where the timing patterns alone tell that, the size stays 0.
bool EstimateCorners(QrDetectorState& state, const GrayImage& image);

}  // namespace korvo::scanner::QrFinderPatternFinder
