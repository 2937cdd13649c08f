#pragma once

#include <vector>

#include "scanner/context/image_view.h"
#include "scanner/stacked/edge_lines.h"
#include "scanner/stacked/sightings.h"

namespace korvo::scanner {

class ScanContext;

// The start or stop pattern of a PDF417 symbol.
struct Guard {
  bool isStop = false;
  PointD way;          // one module along the lines that show it, as the symbol is read
  PointD top, bottom;  // the ends of the wide bar's middle
  PointD edge;         // a place on the edge that faces the codewords
  int blur = 0;        // see StackedPatterns
  float score = 0;     // of the mean of all lines

  double Height() const { return Length(bottom - top); }
  PointD Down() const { return Unit(bottom - top); }
  PointD Middle() const { return Between(top, bottom, 0.5); }
};

namespace GuardFinder {

// Adds what looks like one of these patterns.
void Look(const EdgeLine& line, const GrayImage& image, SightingChains& chains);
// What turns out to be one, the longest first.
std::vector<Guard> Measure(const ScanContext& context, const std::vector<SightingChain>& chains);

}  // namespace GuardFinder
}  // namespace korvo::scanner
