#pragma once

#include <array>

#include "common/geometry.h"

namespace korvo::scanner {

// Four corners, going round.
using PointQuad = std::array<PointF, 4>;

// A projective map of the plane.
class PerspectiveTransform {
 public:
  // Takes (0, 0), (1, 0), (1, 1) and (0, 1) to the corners of `quad`.
  static PerspectiveTransform SquareToQuad(const PointQuad& quad);

  // The inverse, up to a scale that does not matter to the points mapped.
  PerspectiveTransform Adjoint() const;
  // Applies `first`, then this.
  PerspectiveTransform Times(const PerspectiveTransform& first) const;

  // Three rows that act on the column (x, y, 1).
  const std::array<double, 9>& Matrix() const { return m_; }

 private:
  explicit PerspectiveTransform(const std::array<double, 9>& m) : m_(m) {}

  std::array<double, 9> m_;
};

namespace Homography {

// Takes the corners of `from` to those of `to`. Throws ArgumentException when three corners of one
// quadrilateral lie on a line.
PerspectiveTransform FromQuads(const PointQuad& from, const PointQuad& to);

}  // namespace Homography
}  // namespace korvo::scanner
