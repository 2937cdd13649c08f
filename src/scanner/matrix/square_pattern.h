#pragma once

#include <algorithm>
#include <optional>

#include "common/geometry.h"
#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// Dark squares around a module with one light ring among them.
struct SquarePattern {
  int radius;     // in modules, without the middle one
  int lightRing;  // its radius

  static const SquarePattern kFinder, kAlignment;

  // Whether the module so many columns and rows from the middle one is; so is all that surrounds
  // the pattern.
  constexpr bool IsLight(int x, int y) const {
    const int ring = std::max(x < 0 ? -x : x, y < 0 ? -y : y);
    return ring == lightRing || ring > radius;
  }

  // Looks around `origin` for the pattern, `u` and `v` being the sides of a module there, and tells
  // how many modules away its centre is: at most `reach` along each side. The picture must match
  // with a correlation of at least `least`.
  std::optional<PointF> Find(const GrayImage& image, PointF origin, PointF u, PointF v, float reach,
                             float least) const;

 private:
  // Of the picture with the pattern, by the sums over its light modules, all modules and their
  // squares.
  float Correlation(int light, int all, int squares) const;
};

inline constexpr SquarePattern SquarePattern::kFinder{3, 2}, SquarePattern::kAlignment{2, 1};

}  // namespace korvo::scanner
