#pragma once

#include <span>

#include "scanner/linear/matching/scan_line.h"

namespace korvo::scanner {

// The mean of all lines across some bars, from their upper end to their lower one, measured between
// the pixels, too, and sharpened: noise is gone by then, and bars of hardly more than a pixel still
// have their edges.
class WholeLine : public ScanLine {
 public:
  // `bars` are their corners, which go round from where the line begins. A part of their height may
  // do.
  WholeLine(ScanContext& context, std::span<const Point> bars, double from = 0, double to = 1);

  // Whether `read` finds something: in the edges, by the ink of the bars, or without the slits that
  // dots and needles leave in them.
  template <typename Read>
  bool IsReadInAnyWay(Read&& read) {
    if (read()) return true;
    WeighBars();
    return read() || (Mend(Fault::Slits) && read());
  }
};

}  // namespace korvo::scanner
