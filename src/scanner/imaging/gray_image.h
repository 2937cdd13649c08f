#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <utility>
#include <vector>

#include "common/geometry.h"
#include "common/raster.h"
#include "scanner/imaging/collections.h"

namespace korvo::scanner {

// Top left, top right, bottom left and bottom right, as the stacked and matrix readers keep them.
struct CornerSet {
  Point first, second, third, fourth;

  bool IsEmpty() const { return *this == CornerSet{}; }
  // Round the symbol.
  std::array<Point, 4> ToPoints() const { return {first, second, fourth, third}; }
  bool operator==(const CornerSet&) const = default;
};

using FloatImage = Raster<float>;
using IntImage = Raster<int32_t>;
using ShortImage = Raster<int16_t>;

// Pixel x covers x to x + 1, and its value stands in the middle. Who mixes values counts from the
// middle of the first pixel: these lead there and back.
template <typename T>
constexpr T ToMiddles(T coordinate) {
  return coordinate - T{0.5};
}
template <typename T>
constexpr T FromMiddles(T coordinate) {
  return coordinate + T{0.5};
}

// What every reader looks at: 0 is black, 255 white. A binary image holds only these two.
class GrayImage : public Raster<uint8_t> {
 public:
  using Raster::Raster;
  explicit GrayImage(Raster&& values) : Raster(std::move(values)) {}
  // Rows of `width` pixels; throws where the last one is not full.
  GrayImage(const std::vector<uint8_t>& pixels, int width);

  // Throws where no pixel stands at x + y * Width().
  uint8_t At(Point p) const;
  // White outside the image.
  uint8_t GetPixel(int x, int y) const { return Contains({x, y}) ? Row(y)[x] : 255; }
  // The pixel that covers a place.
  uint8_t GetPixel(PointF p) const {
    const bool isInside = p.x >= 0 && p.y >= 0 && p.x < Width() && p.y < Height();
    return isInside ? Row(static_cast<int>(p.y))[static_cast<int>(p.x)] : 255;
  }
  // Between the four pixels around (x, y).
  float Bilinear(float x, float y) const {
    x = ToMiddles(x), y = ToMiddles(y);
    if (!(x >= 0 && y >= 0 && x < Width() - 1 && y < Height() - 1)) return BilinearAtEdge(x, y);
    const int left = static_cast<int>(x), top = static_cast<int>(y);
    const uint8_t* upper = Row(top) + left;
    const uint8_t* lower = upper + Width();
    const float above = upper[0] + (x - left) * (upper[1] - upper[0]);
    const float below = lower[0] + (x - left) * (lower[1] - lower[0]);
    return above + (y - top) * (below - above);
  }
  template <typename T>
  float Bilinear(BasicPoint<T> p) const {
    return Bilinear(static_cast<float>(p.x), static_cast<float>(p.y));
  }
  // Nothing happens outside the image.
  void SetPixel(int x, int y, uint8_t value) {
    if (Contains({x, y})) Row(y)[x] = value;
  }

  // Moves both to the nearest pixel of the image.
  void ClampPoints(Point& a, Point& b) const;
  // The pixels from `a` to `b`, both moved into the image and both included.
  std::vector<Point> LinePoints(Point a, Point b) const;
  // The values on that line; the whole column or row where both share x or y.
  std::vector<uint8_t> LinePixels(Point a, Point b) const;
  // Lengths of the dark and light runs on that line; dark is below `threshold`. The first run has
  // the colour of the first pixel.
  RunLengthList LineRuns(Point a, Point b, int threshold) const;

  // Pixels below the threshold are dark. That of the whole image is worked out once and then
  // remembered, even if pixels change; a copy works out its own.
  uint8_t Threshold() const;
  // Of the part inside the image. A width or height of 0 stands for LineThreshold.
  uint8_t RectThreshold(int x, int y, int width, int height) const;
  // Of the box from the first corner to the second's x and the third's y.
  uint8_t RegionThreshold(const CornerSet& corners) const;
  uint8_t LineThreshold(Point a, Point b) const;

 private:
  // Counts from the middle of the first pixel.
  float BilinearAtEdge(float x, float y) const;

  struct Remembered {
    uint8_t threshold = 0;
    Remembered() = default;
    Remembered(const Remembered&) {}
    Remembered& operator=(const Remembered&) {
      threshold = 0;
      return *this;
    }
  };
  mutable Remembered remembered_;
};

// Grey images answer for places outside them, too.
using GrayPixels = GrayImage;

// Cut out of a larger image, turned upright.
class PlacedGrayImage : public GrayImage {
 public:
  using GrayImage::GrayImage;

  double angle = 0;                // of the region it was cut from, in radians
  std::array<Point, 4> corners{};  // of that region, in the larger image
};

}  // namespace korvo::scanner
