#pragma once

#include <array>
#include <functional>
#include <vector>

#include "common/geometry.h"
#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// The middle of some squares around each other, as an Aztec symbol has them.
struct AztecCentreCandidate {
  PointF centre;
  std::array<PointF, 2> module;  // its two sides, the second clockwise from the first

  // Whether a place is at most so many modules away.
  bool IsNear(PointF place, float modules) const;
};

namespace AztecDetector {

// Looks at an image in black and white until `stop` tells to.
std::vector<AztecCentreCandidate> FindCentres(const GrayImage& binary,
                                              const std::function<bool()>& stop);

}  // namespace AztecDetector
}  // namespace korvo::scanner
