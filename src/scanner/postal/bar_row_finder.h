#pragma once

#include <span>
#include <vector>

#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/oriented_box.h"

namespace korvo::scanner {

// From bar to bar, in pixels.
inline constexpr double kLeastBarPitch = 2, kMostBarPitch = 80;
// Of ink and paper, in levels of grey.
inline constexpr int kLeastBarContrast = 16;

// Some bars at equal distances that a straight line through the image met.
struct BarRowSeed {
  static constexpr int kBars = 6;
  PointD first, last;  // in the middle of the outer two
};

class BarRowFinder {
 public:
  explicit BarRowFinder(const GrayImage& image);

  // Seeds on all lines at an angle of so many degrees, `spacing` pixels apart.
  std::vector<BarRowSeed> FindSeeds(double degrees, int spacing) const;

 private:
  void TakeLine(PointD begin, PointD along, std::span<uint8_t> line) const;

  GrayImage ink_;    // grey, but 0 where it is black and 255 on paper
  Rectangle inked_;  // holds all ink
};

}  // namespace korvo::scanner
