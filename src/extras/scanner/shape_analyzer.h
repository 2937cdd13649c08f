#pragma once

#include <vector>

#include "scanner/shapes/component.h"

namespace korvo::scanner {

// What may be a linear symbol, at any angle.
struct Shape {
  OrientedBox box;
  int gapRuns = 1;  // about the number of bars
  double meanDensity = 0, meanDominance = 0;
  GrayImage crop;  // the box turned upright, so that the bars are columns
};

// Finds groups of parallel bars in a binary image: components of dark pixels are measured, those
// that may be bars are grouped, and each group is cut out.
class ShapeAnalyzer {
 public:
  // Crops are taken from `mask`, an image of the same size.
  ShapeAnalyzer(const GrayImage& image, const GrayImage& mask);
  explicit ShapeAnalyzer(const GrayImage& image) : ShapeAnalyzer(image, image) {}

  const std::vector<Component>& Components() const { return components_; }
  // Those with the most bars first.
  const std::vector<Shape>& Shapes() const { return shapes_; }

 private:
  std::vector<Component> components_;
  std::vector<Shape> shapes_;
};

// Columns free of dark pixels on both sides of a crop.
struct QuietZonePadding {
  int before = 0, after = 0;
  bool operator==(const QuietZonePadding&) const = default;
};

namespace QuietZoneMeter {

// Looks up to 200 pixels beside `box` in a binary image. The first three columns may hold the
// blurred edge of a bar and always count.
QuietZonePadding Measure(const OrientedBox& box, const GrayImage& image);

}  // namespace QuietZoneMeter
}  // namespace korvo::scanner
