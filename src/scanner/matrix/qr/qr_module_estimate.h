#pragma once

#include <optional>

#include "scanner/imaging/gray_image.h"
#include "scanner/matrix/qr/finder_records.h"

namespace korvo::scanner {

// How many modules a symbol has along a side, by its finder patterns and what lies between them.
struct QrModuleEstimate {
  int size = 0;
  float depthB = 1, depthC = 1;  // of the patterns B and C against A
  // How much the ways from A to B and C look like timing patterns: 1 at best.
  float timingB = 0, timingC = 0;

  float TimingVotes() const { return timingB + timingC; }

  // The mean side of a pattern's modules, in pixels.
  static float OfFinder(const FinderCandidate& finder);
  // None where nothing there looks like a symbol's timing patterns.
  static std::optional<QrModuleEstimate> ForTriple(const QrDetectorState& state,
                                                   const GrayImage& image);
};

}  // namespace korvo::scanner
