#pragma once

#include <array>
#include <vector>

#include "scanner/imaging/gray_image.h"
#include "scanner/shapes/oriented_box.h"

namespace korvo::scanner {

// Dark pixels that touch each other, at corners too: a bar, or several bars grown together.
struct Component {
  // The outermost pixels in eight directions, which hold the corners of any bar.
  std::array<Point, 8> extremes{};
  Point centre;  // of the upright box around it
  int pixelCount = 0;

  OrientedBox box;       // along the direction most of its outline has
  double dominance = 0;  // the share of the outline that has it
  double density = 0;    // the share of dark pixels in the box
  int gapRuns = 1;       // light gaps between the bars in the box, 1 for a single bar

  OrientedBox BoxAt(double angle) const { return OrientedBox::Fit(extremes, angle); }
};

// The components of a binary image that may be bars, at most the 50,000 largest, from the top. Huge
// ones, such as a dark frame around a page, are left out.
std::vector<Component> FindComponents(const GrayImage& image);

}  // namespace korvo::scanner
