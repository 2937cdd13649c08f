/*
 * Reads pixels along lines and finds thresholds between dark and light. The line functions move
 * both ends into the image before they read; the threshold functions gather grey counts and let
 * OtsuBin pick the last dark value. One is added to that, since dark means below the threshold.
 * Where the counts don't split, as with a single grey or no pixels, bin 1 stands in and gives 2.
 */
#include "extras/scanner/gray_lines.h"

#include <algorithm>
#include <cstdlib>

#include "common/numbers.h"
#include "extras/scanner/histogram.h"
#include "extras/scanner/line_walk.h"

namespace korvo::scanner::GrayLines {

void ClampPoints(const GrayImage& image, Point& a, Point& b) {
  for (Point* p : {&a, &b}) {
    // The inner max keeps the upper bound from becoming -1 in an empty image; std::clamp needs
    // bounds in order.
    p->x = std::clamp(p->x, 0, std::max(image.Width() - 1, 0));
    p->y = std::clamp(p->y, 0, std::max(image.Height() - 1, 0));
  }
}

std::vector<Point> LinePoints(const GrayImage& image, Point a, Point b) {
  std::vector<Point> points;
  if (image.IsEmpty()) return points;
  ClampPoints(image, a, b);
  points.reserve(std::max(std::abs(a.x - b.x), std::abs(a.y - b.y)) + 1);
  WalkLine(a, b, [&](Point p) { points.push_back(p); });
  return points;
}

std::vector<uint8_t> LinePixels(const GrayImage& image, Point a, Point b) {
  std::vector<uint8_t> values;
  if (image.IsEmpty()) return values;
  ClampPoints(image, a, b);
  // Tested after clamping, so two points left of the image both land in column 0 and yield that
  // whole column.
  if (a.x == b.x) {
    values.reserve(image.Height());
    for (int y = 0; y < image.Height(); ++y) values.push_back(image.Row(y)[a.x]);
  } else if (a.y == b.y) {
    values.assign(image.Row(a.y), image.Row(a.y) + image.Width());
  } else {
    values.reserve(std::max(std::abs(a.x - b.x), std::abs(a.y - b.y)) + 1);
    WalkLine(a, b, [&](Point p) { values.push_back(image.Row(p.y)[p.x]); });
  }
  return values;
}

IntList LineRuns(const GrayImage& image, Point a, Point b, int threshold) {
  IntList runs;
  if (image.IsEmpty()) return runs;
  ClampPoints(image, a, b);
  bool wasDark = false;
  WalkLine(a, b, [&](Point p) {
    const bool dark = image.Row(p.y)[p.x] < threshold;
    // Values 10, 20, 200 and 30 with a threshold of 100 give runs of 2, 1 and 1. The test for an
    // empty list opens the first run whatever its colour.
    if (runs.empty() || dark != wasDark) runs.push_back(0);
    ++runs.back();
    wasDark = dark;
  });
  return runs;
}

uint8_t Threshold(const GrayImage& image) {
  return RectThreshold(image, 0, 0, image.Width(), image.Height());
}

uint8_t RectThreshold(const GrayImage& image, int x, int y, int width, int height) {
  if (width == 0) return LineThreshold(image, {x, y}, {x, ToInt(static_cast<double>(y) + height)});
  if (height == 0) return LineThreshold(image, {x, y}, {ToInt(static_cast<double>(x) + width), y});

  const int left = std::max(x, 0), top = std::max(y, 0);
  const int64_t right = std::min<int64_t>(static_cast<int64_t>(x) + width, image.Width());
  const int64_t bottom = std::min<int64_t>(static_cast<int64_t>(y) + height, image.Height());
  GrayHistogram histogram{};
  // A box beside the image would otherwise make a span that ends before it begins.
  if (left < right) {
    for (int row = top; row < bottom; ++row) {
      CountGrays({image.Row(row) + left, image.Row(row) + right}, histogram);
    }
  }
  // Half way to the darkest pixel of the lighter class.
  const int threshold = OtsuBin(histogram).value_or(1) + 1;
  // Greys of 20 and 200 give 21 and then (21 + 200) / 2 = 110, where LineThreshold stops at 21. A
  // lone grey of 200 gives (2 + 200) / 2 = 101 and counts as light.
  for (int value = threshold; value < 256; ++value) {
    if (histogram[value] > 0) return static_cast<uint8_t>((threshold + value) / 2);
  }
  return static_cast<uint8_t>(threshold);
}

uint8_t RegionThreshold(const GrayImage& image, const CornerSet& corners) {
  const Point origin = corners.first;
  return RectThreshold(image, origin.x, origin.y, corners.second.x - origin.x,
                       corners.third.y - origin.y);
}

uint8_t LineThreshold(const GrayImage& image, Point a, Point b) {
  GrayHistogram histogram{};
  CountGrays(LinePixels(image, a, b), histogram);
  // OtsuBin needs something lighter than its bin, so it returns 254 at most and the sum fits a
  // byte.
  return static_cast<uint8_t>(OtsuBin(histogram).value_or(1) + 1);
}

int RegionThreshold(const GrayImage& image, const Rectangle& region) {
  const int64_t right = std::min<int64_t>(int64_t{region.x} + region.width, image.Width());
  const int64_t bottom = std::min<int64_t>(int64_t{region.y} + region.height, image.Height());
  const int left = std::max(region.x, 0), top = std::max(region.y, 0);
  GrayHistogram histogram{};
  double outside = static_cast<double>(std::max(region.width, 0)) * std::max(region.height, 0);
  for (int y = top; y < bottom && left < right; ++y) {
    CountGrays({image.Row(y) + left, image.Row(y) + right}, histogram);
    outside -= static_cast<double>(right - left);
  }
  // A region of 10 by 10 at x = -4 with 6 columns inside the image adds 40 white pixels.
  histogram[255] = ToInt(histogram[255] + outside);
  return OtsuBin(histogram).value_or(1) + 1;
}

int SampleThreshold(std::span<const uint8_t> samples) {
  GrayHistogram histogram{};
  CountGrays(samples, histogram);
  return OtsuBin(histogram).value_or(1) + 1;
}

}  // namespace korvo::scanner::GrayLines
