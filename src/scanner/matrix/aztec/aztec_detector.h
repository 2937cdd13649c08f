#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <unordered_map>
#include <vector>

#include "common/geometry.h"
#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/perspective.h"

namespace korvo::scanner {

// The middle of some squares around each other, as an Aztec symbol has them.
struct AztecCentreCandidate {
  PointF centre;
  std::array<PointF, 2> module;  // its two sides, the second clockwise from the first
  bool isGuess = false;          // whether only a row and a column show it, too small for more

  // Whether a place is at most so many modules away.
  bool IsNear(PointF place, float modules) const;
  // Of the square around it with so many modules a side, as ModuleGrid takes them.
  PointQuad Corners(int side) const;
};

// Tells quickly whether a place belongs to one of many centres: a page may show thousands.
class AztecCentreMap {
 public:
  // So many modules around each are its own.
  explicit AztecCentreMap(float modules) : modules_(modules) {}

  void Add(const AztecCentreCandidate& centre);
  bool Has(PointF place) const;

 private:
  const float modules_;
  std::unordered_map<int64_t, std::vector<AztecCentreCandidate>> cells_;  // those that reach there
};

namespace AztecDetector {

// Hands the centres of an image to `read` until `stop` tells to, and adds them to `known`, which it
// leaves out. `binary` is the same in black and white, and smaller modules than of `leastModule`
// pixels may be overlooked. read(centre) tells whether there is a symbol: in a picture full of
// other rings the search ends soon.
void FindCentres(const GrayImage& image, const GrayImage& binary, AztecCentreMap& known,
                 int leastModule, const std::function<bool()>& stop,
                 const std::function<bool(const AztecCentreCandidate&)>& read);

}  // namespace AztecDetector
}  // namespace korvo::scanner
