#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "common/geometry.h"
#include "extras/scanner/collections.h"
#include "scanner/imaging/gray_image.h"

// The pixels on a line through an image, and what is dark on it or in a rectangle.
namespace korvo::scanner {

// Top left, top right, bottom left and bottom right.
struct CornerSet {
  Point first, second, third, fourth;
};

namespace GrayLines {

// Moves both to the nearest pixel of the image.
void ClampPoints(const GrayImage& image, Point& a, Point& b);
// The pixels from `a` to `b`, both moved into the image and both included.
std::vector<Point> LinePoints(const GrayImage& image, Point a, Point b);
// The values on that line; the whole column or row where both share x or y.
std::vector<uint8_t> LinePixels(const GrayImage& image, Point a, Point b);
// Lengths of the dark and light runs on that line; dark is below `threshold`. The first run has the
// colour of the first pixel.
IntList LineRuns(const GrayImage& image, Point a, Point b, int threshold);

// Pixels below these thresholds are dark. That of the whole image:
uint8_t Threshold(const GrayImage& image);
// Of the part inside the image. A width or height of 0 stands for LineThreshold.
uint8_t RectThreshold(const GrayImage& image, int x, int y, int width, int height);
// Of the box from the first corner to the second's x and the third's y.
uint8_t RegionThreshold(const GrayImage& image, const CornerSet& corners);
// Of a rectangle that is white where it leaves the image.
int RegionThreshold(const GrayImage& image, const Rectangle& region);
uint8_t LineThreshold(const GrayImage& image, Point a, Point b);
int SampleThreshold(std::span<const uint8_t> samples);

}  // namespace GrayLines
}  // namespace korvo::scanner
