#pragma once

#include <array>
#include <vector>

#include "common/geometry.h"
#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// A straight edge of an image: a thin rectangle around pixels that grow brighter in one direction.
struct LsdRectangle {
  double x1 = 0, y1 = 0, x2 = 0, y2 = 0;  // the ends of its centre line
  double width = 0;                       // across that line, at least 1
  double centerX = 0, centerY = 0;        // weighted by contrast
  double theta = 0, dx = 0, dy = 0;       // the line's direction in radians, and its unit vector
  // How far, in radians, a pixel's direction may be off, and how likely that is by chance.
  double precision = 0, probability = 0;

  // Going round, the leftmost first.
  std::array<PointF, 4> Corners() const;
};

// Finds straight edges: pixels of similar gradient grow into regions, and a region's rectangle
// counts when so many aligned pixels would hardly come together in noise (Grompone von Gioi,
// Jakubowicz, Morel and Randall, "LSD: a Line Segment Detector", IPOL 2012). Images should be
// smoothed, which keeps the steps of slanted edges together.
class LineSegmentDetector {
 public:
  static std::vector<LsdRectangle> Detect(const FloatImage& image);
};

}  // namespace korvo::scanner
