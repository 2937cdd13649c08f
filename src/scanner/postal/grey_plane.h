#pragma once

#include <algorithm>
#include <array>
#include <cmath>

#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/oriented_box.h"

// Measuring grey pictures at any place and in any direction.
namespace korvo::scanner {

constexpr PointD operator+(PointD a, PointD b) { return {a.x + b.x, a.y + b.y}; }
constexpr PointD operator-(PointD a, PointD b) { return {a.x - b.x, a.y - b.y}; }
constexpr PointD operator*(PointD a, double factor) { return {a.x * factor, a.y * factor}; }
constexpr double Dot(PointD a, PointD b) { return a.x * b.x + a.y * b.y; }
inline double Length(PointD a) { return std::sqrt(Dot(a, a)); }
inline PointD Unit(PointD a) { return a * (1 / Length(a)); }
// A quarter turn clockwise: from along a row to down its bars.
constexpr PointD Across(PointD a) { return {-a.y, a.x}; }

// The light along one bar of a row, from far above it to far below, in quarters of the distance
// to the next bar.
struct BarColumn {
  static constexpr int kSteps = 4, kReach = 21, kSize = 2 * kReach + 1;
  std::array<float, kSize> values;

  // Downwards from the middle of the row.
  float& At(int step) { return values[kReach + step]; }
  float At(int step) const { return values[kReach + step]; }

  // Of ink, 1 where it is black: where the bar near the middle ends, upwards with -1, downwards
  // with 1, in distances from bar to bar below the middle.
  double End(int sign) const {
    constexpr int kMostAside = 5;
    constexpr float kHalf = 0.5f;
    int i = 0;
    while (std::abs(i) < kMostAside && At(i) < kHalf) i = i > 0 ? -i : 1 - i;
    while (std::abs(i + sign) < kReach && At(i + sign) >= kHalf) i += sign;
    const float here = At(i), beyond = At(i + sign);
    const double part = here > kHalf && here > beyond ? (here - kHalf) / (here - beyond) : 0;
    return (i + sign * part) / kSteps;
  }
};

class GreyPlane {
 public:
  // An image of two by two pixels at least.
  explicit GreyPlane(const GrayImage& image) : image_(image) {}

  bool Contains(PointD p) const {
    return p.x >= 0 && p.y >= 0 && p.x <= image_.Width() && p.y <= image_.Height();
  }

  // Between four pixels; (0.5, 0.5) is the middle of the first one. It goes on as it ends.
  float At(PointD p) const {
    const double x = std::clamp(p.x - 0.5, 0.0, image_.Width() - 1.001);
    const double y = std::clamp(p.y - 0.5, 0.0, image_.Height() - 1.001);
    const int column = static_cast<int>(x), row = static_cast<int>(y);
    const uint8_t *upper = image_.Row(row) + column, *lower = upper + image_.Width();
    const auto a = static_cast<float>(x - column), b = static_cast<float>(y - row);
    const float top = upper[0] + a * (upper[1] - upper[0]);
    const float bottom = lower[0] + a * (lower[1] - lower[0]);
    return top + b * (bottom - top);
  }

  // Of the bar through `middle`; `down` leads as far down as the next bar is away.
  BarColumn Column(PointD middle, PointD down) const {
    BarColumn column;
    const PointD step = down * (1.0 / BarColumn::kSteps);
    for (int i = -BarColumn::kReach; i <= BarColumn::kReach; ++i) {
      column.At(i) = At(middle + step * i);
    }
    return column;
  }

 private:
  const GrayImage& image_;
};

}  // namespace korvo::scanner
