#pragma once

#include <cstdint>
#include <span>
#include <unordered_map>
#include <vector>

#include "common/geometry.h"

namespace korvo::scanner {

// Where symbols were read. A page may hold so many that asking each of them would take longer than
// to read them.
class ReadPlaces {
 public:
  // The corners of one, going round.
  void Add(std::span<const Point> outline);
  // Whether a place belongs to one of them.
  bool Contains(Point place) const;

 private:
  // Those that reach into each square of the image.
  std::unordered_map<int64_t, std::vector<std::vector<Point>>> squares_;
};

}  // namespace korvo::scanner
