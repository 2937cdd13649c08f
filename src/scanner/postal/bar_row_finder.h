#pragma once

#include <vector>

#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/oriented_box.h"

namespace korvo::scanner {

// Some bars at equal distances that a straight line through the image met.
struct BarRowSeed {
  static constexpr int kBars = 6;
  PointD first, last;  // in the middle of the outer two
};

class BarRowFinder {
 public:
  explicit BarRowFinder(const GrayImage& image);

  // Seeds on all lines at an angle of so many degrees, `spacing` pixels apart.
  std::vector<BarRowSeed> FindSeeds(double degrees, int spacing);

 private:
  // Tells the bars apart from the gaps between them on lines in this direction.
  void FindBars(PointD along);

  const GrayImage& image_;
  const GrayImage ink_, black_;  // dark pixels, and the darkest of them, are 0
  GrayImage bars_;
};

}  // namespace korvo::scanner
