#pragma once

#include <vector>

#include "scanner/context/image_view.h"
#include "scanner/postal/striped_cells.h"

namespace korvo::scanner {

// From bar to bar, in pixels.
inline constexpr int kLeastBarPitch = 2, kMostBarPitch = 80;
// Of ink and paper, in levels of grey.
inline constexpr int kLeastBarContrast = 16;

// Some bars at equal distances that a straight line through the image met.
struct BarRowSeed {
  static constexpr int kBars = 6;
  PointD first, last;  // in the middle of the outer two
};

// What is less between ink and paper is noise.
float LeastContrast(const GrayImage& image);

// Finds seeds anywhere.
class BarRowFinder {
 public:
  explicit BarRowFinder(const ImageView& view);

  // Seeds on all lines at an angle of so many degrees, `spacing` pixels apart. Those that met most
  // bars come first.
  std::vector<BarRowSeed> FindSeeds(double degrees, int spacing) const;

 private:
  // Grey, but 0 where it is black and 255 on paper; empty where there is hardly any contrast.
  GrayImage ink_;
  StripedCells cells_;
};

}  // namespace korvo::scanner
