#pragma once

#include <cstdint>
#include <span>
#include <utility>
#include <vector>

#include "common/geometry.h"
#include "common/numbers.h"
#include "common/raster.h"

namespace korvo::scanner {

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
    return Between(x, y);
  }
  // The same for places that have all four.
  float BilinearInside(float x, float y) const { return Between(ToMiddles(x), ToMiddles(y)); }
  // Whether this place has, and a little around it.
  bool IsInside(PointF p) const {
    return p.x >= 1 && p.y >= 1 && p.x < Width() - 1 && p.y < Height() - 1;
  }
  template <typename T>
  float Bilinear(BasicPoint<T> p) const {
    return Bilinear(static_cast<float>(p.x), static_cast<float>(p.y));
  }
  // Nothing happens outside the image.
  void SetPixel(int x, int y, uint8_t value) {
    if (Contains({x, y})) Row(y)[x] = value;
  }

 private:
  // Both count from the middle of the first pixel.
  float Between(float x, float y) const {
    const int left = static_cast<int>(x), top = static_cast<int>(y);
    const uint8_t* upper = Row(top) + left;
    const uint8_t* lower = upper + Width();
    const float above = upper[0] + (x - left) * (upper[1] - upper[0]);
    const float below = lower[0] + (x - left) * (lower[1] - lower[0]);
    return above + (y - top) * (below - above);
  }
  float BilinearAtEdge(float x, float y) const;
};

}  // namespace korvo::scanner
