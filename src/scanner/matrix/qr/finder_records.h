#pragma once

#include <array>
#include <cmath>

#include "scanner/imaging/vectors.h"

// What the search for QR Code and Micro QR symbols hands from step to step. Coordinates are those
// of the image: pixel (x, y) covers x to x + 1 and y to y + 1.
namespace korvo::scanner {

// One way across a finder pattern: the seven modules from the outer edge of its dark ring to the
// opposite edge.
struct FinderRun {
  PointF first, last;
  float score = 1;  // how well the runs keep their widths of 1, 1, 3, 1 and 1 modules

  float Length() const { return std::hypot(last.x - first.x, last.y - first.y); }
  // The way from one module to the next.
  PointF Module() const { return {(last.x - first.x) / 7, (last.y - first.y) / 7}; }
};

// One finder pattern.
struct FinderCandidate {
  PointF centre;
  // Through the centre, along the two sides of the pattern: roughly at right angles.
  FinderRun crossingAlong, crossingAcross;
  double score = 1;
  bool lightOnDark = false;
  bool round = false;     // circles in place of squares: how it is turned is not known
  bool rough = false;     // so small that noise has such outlines, too
  bool imagined = false;  // nobody saw it: others show where it would be

  void MoveTo(PointF newCentre);
};

// Three finder patterns that may belong to one QR Code, and the symbol's corners as they follow
// from them. The right angle lies at `a`; on the way from `a` over `b` to `c` one turns clockwise.
struct QrDetectorState {
  FinderCandidate a, b, c;
  int size = 0;  // modules along a side; 0 until they are counted
  // How much both ways from A look like timing patterns, by the worse one: 1 at best. Between two
  // symbols there is none.
  float timing = 0;
  PointF cornerA, cornerB, cornerC, fourthCorner;

  // Round the symbol, the corner at `a` first.
  std::array<PointF, 4> Corners() const { return {cornerA, cornerB, fourthCorner, cornerC}; }
};

}  // namespace korvo::scanner
