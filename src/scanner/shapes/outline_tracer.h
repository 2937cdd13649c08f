#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "common/geometry.h"
#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// The directions in which the outline of a shape runs.
class OutlineDirections {
 public:
  // Of a piece of the outline, in half pixels, up to kLongest each way.
  void Add(int dx, int dy);

  struct Orientation {
    double angle = 0;      // -pi/2 to pi/2
    double dominance = 0;  // the share of the outline that runs about this way
  };
  // The direction that most of the outline has, give or take 30 degrees.
  Orientation Best() const;

  static constexpr int kLongest = 16;

 private:
  static constexpr int kBins = 36;  // of 5 degrees

  struct Bin {
    double x = 0, y = 0, length = 0;
  };
  std::array<Bin, kBins> bins_{};
};

// Walks round the dark shapes of a binary image, and round the holes in them.
class OutlineTracer {
 public:
  explicit OutlineTracer(const GrayImage& image);

  // Follows all outlines that start above the pixels `first` to `last` of row `y`, unless walked
  // before, and adds their directions.
  void Trace(int y, int first, int last, OutlineDirections& directions);

 private:
  void Follow(uint8_t* start, OutlineDirections& directions);

  Raster<uint8_t> marks_;  // with a border, so that neighbours need no test
  std::vector<Point> path_;
};

}  // namespace korvo::scanner
