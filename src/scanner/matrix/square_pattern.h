#pragma once

#include <optional>

#include "common/geometry.h"
#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// Dark squares around a module with one light ring among them.
struct SquarePattern {
  int radius;     // in modules, without the middle one
  int lightRing;  // its radius

  static const SquarePattern kFinder, kAlignment;

  // Looks around `origin` for the pattern, `u` and `v` being the sides of a module there, and tells
  // how many modules away its centre is: at most `reach` along each side. The picture must match
  // with a correlation of at least `least`.
  std::optional<PointF> Find(const GrayImage& image, PointF origin, PointF u, PointF v, float reach,
                             float least) const;

 private:
  // `middle` points into rows of values half a module apart.
  float Correlation(const uint8_t* middle, int rowLength) const;
};

inline constexpr SquarePattern SquarePattern::kFinder{3, 2}, SquarePattern::kAlignment{2, 1};

}  // namespace korvo::scanner
