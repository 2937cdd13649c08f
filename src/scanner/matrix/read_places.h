#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "scanner/imaging/perspective.h"

namespace korvo::scanner {

// Where symbols were read. A page may hold so many that asking each of them would take longer than
// to read them.
class ReadPlaces {
 public:
  void Add(const PointQuad& corners);
  // Whether a place belongs to one of them.
  bool Contains(PointF place) const;

 private:
  // Those that reach into each square of the image.
  std::unordered_map<int64_t, std::vector<PointQuad>> squares_;
};

}  // namespace korvo::scanner
