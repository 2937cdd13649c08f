#pragma once

#include <array>
#include <functional>
#include <vector>

#include "common/geometry.h"
#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/perspective.h"

namespace korvo::scanner {

// The middle of some squares around each other, as an Aztec symbol has them.
struct AztecCentreCandidate {
  PointF centre;
  std::array<PointF, 2> module;  // its two sides, the second clockwise from the first

  // Whether a place is at most so many modules away.
  bool IsNear(PointF place, float modules) const;
  // Of the square around it with so many modules a side, as ModuleGrid takes them.
  PointQuad Corners(int side) const;
};

namespace AztecDetector {

// Adds those of an image to `centres` until `stop` tells to. `binary` is the same in black and
// white.
void FindCentres(const GrayImage& image, const GrayImage& binary, const std::function<bool()>& stop,
                 std::vector<AztecCentreCandidate>& centres);

}  // namespace AztecDetector
}  // namespace korvo::scanner
