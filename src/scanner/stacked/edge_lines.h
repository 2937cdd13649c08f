#pragma once

#include <algorithm>
#include <array>
#include <cstdlib>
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

// Parallel lines: for each pixel along one axis they move so many halves of one along the other.
struct LineDirection {
  bool isDown;
  int halves;
  int step;  // from line to line, in pixels along the second axis
};
// No row of a symbol leans more than 14 degrees against the nearest of them.
inline constexpr LineDirection kLineDirections[] = {
    {false, 0, 4}, {true, 0, 4},   {false, 2, 5}, {false, -2, 5},
    {false, 1, 5}, {false, -1, 5}, {true, 1, 5},  {true, -1, 5},
};

// Calls visit(const EdgeLine&) for all lines of this direction.
template <typename Visit>
void VisitEdgeLines(const GrayImage& binary, const LineDirection& direction, Visit visit) {
  const auto [isDown, halves, step] = direction;
  const int width = binary.Width(), height = binary.Height();
  const int length = isDown ? height : width, breadth = isDown ? width : height;
  const int lean = std::abs(halves);
  const ptrdiff_t along = isDown ? width : 1, aside = (halves < 0 ? -1 : 1) * (isDown ? 1 : width);
  const std::array next{along + lean / 2 * aside, along + (lean + 1) / 2 * aside};
  EdgeLine line{static_cast<int>(&direction - kLineDirections) * 1'000'000,
                {},
                isDown ? PointD{halves / 2.0, 1} : PointD{1, halves / 2.0},
                {}};
  for (int start = step / 2 - length * lean / 2; start < breadth; start += step, ++line.number) {
    // The part that runs through the image. It begins with an even pixel.
    const int first = start < 0 ? (-2 * start + 2 * lean - 1) / lean / 2 * 2 : 0;
    const int end = lean ? std::min(length, 2 * (breadth - start) / lean) : length;
    if (end <= first) continue;
    const int side = start + first * lean / 2, place = halves < 0 ? breadth - 1 - side : side;
    const Point from = isDown ? Point{place, first} : Point{first, place};
    line.edges.clear();
    uint8_t before = 255;
    const uint8_t* pixel = binary.Row(from.y) + from.x;
    for (int i = 0; i < end - first; ++i) {
      if (*pixel != before) {
        before = *pixel;
        line.edges.push_back(i);
      }
      pixel += next[i % 2];
    }
    if (before == 0) line.edges.push_back(end - first);
    // An edge lies half a step before its pixel's centre.
    line.from = PointD{from.x + 0.5, from.y + 0.5} - line.way * 0.5;
    visit(line);
  }
}

}  // namespace korvo::scanner
