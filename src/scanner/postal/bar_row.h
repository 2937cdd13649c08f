#pragma once

#include <array>
#include <vector>

#include "common/geometry.h"
#include "scanner/imaging/gray_image.h"

// Rows of thin, evenly spaced bars of different heights: what all postal codes look like.
namespace korvo::scanner {

struct PostalBar {
  double up = 0, down = 0;  // how far it reaches from the middle of the row, in pixels
};

// Bars from the first to the last, as somebody sees them for whom they stand upright; whether that
// is the right way up only the code can tell.
struct BarRow {
  std::vector<PostalBar> bars;
  double pitch = 0;       // from bar to bar
  double regularity = 0;  // 100 where all stand at equal distances
  double angle = 0;       // of the row, clockwise in degrees
  // Round the bars: above the first, above the last, below the last, below the first.
  std::array<Point, 4> corners;
};

// Five bars at equal distances that a straight line through the image met.
struct BarRowSeed {
  BasicPoint<double> first, last;  // in the middle of the outer two bars
  int bars = 0;
};

// Dark pixels of `binary` are 0.
class BarRowFinder {
 public:
  explicit BarRowFinder(const GrayImage& binary) : binary_(binary) {}

  // Seeds on all lines at an angle of so many degrees, `spacing` pixels apart.
  std::vector<BarRowSeed> FindSeeds(double degrees, int spacing) const;
  // Follows the row in both directions, however it drifts. Empty where it is no row of bars.
  BarRow Follow(const BarRowSeed& seed) const;

 private:
  const GrayImage& binary_;
};

}  // namespace korvo::scanner
