#pragma once

#include <functional>
#include <vector>

#include "scanner/context/image_view.h"
#include "scanner/imaging/vectors.h"

namespace korvo::scanner {

// The start or stop pattern of a PDF417 symbol, seen on some lines across it.
struct Guard {
  bool isStop = false;
  PointD way;          // one module along these lines, as the symbol is read
  PointD top, bottom;  // the ends of the wide bar's middle
  PointD edge;         // a place on the edge that faces the codewords
  int blur = 0;        // see StackedPatterns
  float score = 0;     // of the mean of all lines

  double Height() const { return Length(bottom - top); }
  PointD Down() const { return Unit(bottom - top); }
  PointD Middle() const { return Between(top, bottom, 0.5); }
};

namespace GuardFinder {

// The longest first.
std::vector<Guard> Find(const ImageView& view, const std::function<bool()>& stop);

}  // namespace GuardFinder
}  // namespace korvo::scanner
