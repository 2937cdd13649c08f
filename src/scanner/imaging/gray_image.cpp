#include "scanner/imaging/gray_image.h"

#include <algorithm>
#include <cmath>

#include "common/numbers.h"
#include "scanner/imaging/histogram.h"
#include "scanner/imaging/line_walk.h"

namespace korvo::scanner {
namespace {

int RowsOf(size_t count, int width) {
  if (width <= 0 || count % width != 0) {
    throw ArgumentOutOfRangeException(std::to_string(count) + " pixels do not fill rows of " +
                                      std::to_string(width) + ".");
  }
  return static_cast<int>(count / width);
}

}  // namespace

GrayImage::GrayImage(const std::vector<uint8_t>& pixels, int width)
    : Raster(pixels, width, RowsOf(pixels.size(), width)) {}

uint8_t GrayImage::At(Point p) const {
  return korvo::At(Data(), p.x + static_cast<int64_t>(p.y) * Width());
}

float GrayImage::BilinearAtEdge(float x, float y) const {
  if (!(x > -1 && y > -1 && x < Width() && y < Height())) return 255;
  const float left = std::floor(x), top = std::floor(y);
  const int column = static_cast<int>(left), row = static_cast<int>(top);
  const auto between = [&](int y) {
    return std::lerp<float>(GetPixel(column, y), GetPixel(column + 1, y), x - left);
  };
  return std::lerp(between(row), between(row + 1), y - top);
}

void GrayImage::ClampPoints(Point& a, Point& b) const {
  for (Point* p : {&a, &b}) {
    p->x = std::clamp(p->x, 0, std::max(Width() - 1, 0));
    p->y = std::clamp(p->y, 0, std::max(Height() - 1, 0));
  }
}

std::vector<Point> GrayImage::LinePoints(Point a, Point b) const {
  std::vector<Point> points;
  if (IsEmpty()) return points;
  ClampPoints(a, b);
  points.reserve(std::max(std::abs(a.x - b.x), std::abs(a.y - b.y)) + 1);
  WalkLine(a, b, [&](Point p) { points.push_back(p); });
  return points;
}

std::vector<uint8_t> GrayImage::LinePixels(Point a, Point b) const {
  std::vector<uint8_t> values;
  if (IsEmpty()) return values;
  ClampPoints(a, b);
  if (a.x == b.x) {
    values.reserve(Height());
    for (int y = 0; y < Height(); ++y) values.push_back(Row(y)[a.x]);
  } else if (a.y == b.y) {
    values.assign(Row(a.y), Row(a.y) + Width());
  } else {
    values.reserve(std::max(std::abs(a.x - b.x), std::abs(a.y - b.y)) + 1);
    WalkLine(a, b, [&](Point p) { values.push_back(Row(p.y)[p.x]); });
  }
  return values;
}

RunLengthList GrayImage::LineRuns(Point a, Point b, int threshold) const {
  RunLengthList runs;
  if (IsEmpty()) return runs;
  ClampPoints(a, b);
  bool wasDark = false;
  WalkLine(a, b, [&](Point p) {
    const bool dark = Row(p.y)[p.x] < threshold;
    if (runs.empty() || dark != wasDark) runs.push_back(0);
    ++runs.back();
    wasDark = dark;
  });
  return runs;
}

uint8_t GrayImage::Threshold() const {
  if (remembered_.threshold == 0) remembered_.threshold = RectThreshold(0, 0, Width(), Height());
  return remembered_.threshold;
}

uint8_t GrayImage::RectThreshold(int x, int y, int width, int height) const {
  if (width == 0) return LineThreshold({x, y}, {x, ToInt(static_cast<double>(y) + height)});
  if (height == 0) return LineThreshold({x, y}, {ToInt(static_cast<double>(x) + width), y});

  const int left = std::max(x, 0), top = std::max(y, 0);
  const int64_t right = std::min<int64_t>(static_cast<int64_t>(x) + width, Width());
  const int64_t bottom = std::min<int64_t>(static_cast<int64_t>(y) + height, Height());
  GrayHistogram histogram{};
  if (left < right) {
    for (int row = top; row < bottom; ++row) {
      CountGrays({Row(row) + left, Row(row) + right}, histogram);
    }
  }
  // Half way to the darkest pixel of the lighter class.
  const int threshold = OtsuBin(histogram).value_or(1) + 1;
  for (int value = threshold; value < 256; ++value) {
    if (histogram[value] > 0) return static_cast<uint8_t>((threshold + value) / 2);
  }
  return static_cast<uint8_t>(threshold);
}

uint8_t GrayImage::RegionThreshold(const CornerSet& corners) const {
  const Point origin = corners.first;
  return RectThreshold(origin.x, origin.y, corners.second.x - origin.x, corners.third.y - origin.y);
}

uint8_t GrayImage::LineThreshold(Point a, Point b) const {
  GrayHistogram histogram{};
  CountGrays(LinePixels(a, b), histogram);
  return static_cast<uint8_t>(OtsuBin(histogram).value_or(1) + 1);
}

}  // namespace korvo::scanner
