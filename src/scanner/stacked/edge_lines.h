#pragma once

#include <vector>

#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/vectors.h"

namespace korvo::scanner {

// Where a straight line across a black and white image changes colour.
struct EdgeLine {
  int number;              // of the line: neighbours are one apart, other directions more
  PointD from, way;        // edge e lies at from + way * e
  std::vector<int> edges;  // the first one leads into the dark, the last one out of it

  PointD At(double edge) const { return from + way * edge; }
  // The grey of the pixel that ends at an edge.
  int PixelBefore(const GrayImage& image, int edge) const {
    const PointD p = At(edge - 0.5);
    return image.GetPixel(static_cast<int>(p.x), static_cast<int>(p.y));
  }
};

// Goes through parallel lines.
class EdgeLines {
 public:
  // No row of a symbol leans more than 14 degrees against the nearest of these. The first two are
  // along rows and down columns.
  static constexpr int kDirections = 8, kStraight = 2;

  // `step` is the distance between two lines, in pixels along the axis that they cross.
  EdgeLines(const GrayImage& binary, int direction, int step);

  // The next line; null after the last one.
  const EdgeLine* Next();

 private:
  void Follow(const uint8_t* pixel, int length);

  const GrayImage& binary_;
  // For each pixel along one axis lines move so many halves of one along the other.
  bool isDown_;
  int halves_;
  const int step_;
  int length_, breadth_;  // of the image, along and aside
  int start_;             // of the next line, aside
  EdgeLine line_;
  std::vector<uint8_t> pixels_;
};

}  // namespace korvo::scanner
