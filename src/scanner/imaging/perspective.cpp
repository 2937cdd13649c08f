/*
 * Finds the matrix that maps one quadrilateral onto another by way of the unit square.
 * SquareToQuad() leads from the square to each of them, Adjoint() reverses the first of these and
 * Times() joins the two. Matrices are stored row by row, and a common factor doesn't change the
 * mapping.
 */
#include "scanner/imaging/perspective.h"

#include <cmath>

#include "common/errors.h"

namespace korvo::scanner {

// Heckbert, Fundamentals of Texture Mapping and Image Warping, 2.2.3.
PerspectiveTransform PerspectiveTransform::SquareToQuad(const PointQuad& quad) {
  const double x0 = quad[0].x, x1 = quad[1].x, x2 = quad[2].x, x3 = quad[3].x;
  const double y0 = quad[0].y, y1 = quad[1].y, y2 = quad[2].y, y3 = quad[3].y;
  const double dx3 = x0 - x1 + x2 - x3, dy3 = y0 - y1 + y2 - y3;
  // A parallelogram needs no perspective: g and h are 0, and x2 - x1 equals x3 - x0.
  if (dx3 == 0 && dy3 == 0) {
    return PerspectiveTransform({x1 - x0, x2 - x1, x0, y1 - y0, y2 - y1, y0, 0, 0, 1});
  }
  const double dx1 = x1 - x2, dx2 = x3 - x2, dy1 = y1 - y2, dy2 = y3 - y2;
  const double divisor = dx1 * dy2 - dx2 * dy1;
  const double g = (dx3 * dy2 - dx2 * dy3) / divisor, h = (dx1 * dy3 - dx3 * dy1) / divisor;
  return PerspectiveTransform({x1 - x0 + g * x1, x3 - x0 + h * x3, x0,  //
                               y1 - y0 + g * y1, y3 - y0 + h * y3, y0,  //
                               g, h, 1});
}

// The inverse times the determinant, so it needs no division and exists even for a determinant of
// 0.
PerspectiveTransform PerspectiveTransform::Adjoint() const {
  const auto& [a, b, c, d, e, f, g, h, i] = m_;
  return PerspectiveTransform({e * i - f * h, c * h - b * i, b * f - c * e,  //
                               f * g - d * i, a * i - c * g, c * d - a * f,  //
                               d * h - e * g, b * g - a * h, a * e - b * d});
}

// The result applies `first` and then this one.
PerspectiveTransform PerspectiveTransform::Times(const PerspectiveTransform& first) const {
  std::array<double, 9> product{};
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) {
      for (int k = 0; k < 3; ++k) {
        product[row * 3 + column] += m_[row * 3 + k] * first.m_[k * 3 + column];
      }
    }
  }
  return PerspectiveTransform(product);
}

PerspectiveTransform Homography::FromQuads(const PointQuad& from, const PointQuad& to) {
  const auto map = PerspectiveTransform::SquareToQuad(to).Times(
      PerspectiveTransform::SquareToQuad(from).Adjoint());
  const auto& m = map.Matrix();
  // A determinant of 0 that rounding has moved a little.
  const auto cofactors = map.Adjoint().Matrix();
  // The first row of m times the first column of its adjoint is the determinant; the sum of the
  // absolute terms gives the scale to judge it by.
  const double terms =
      std::abs(m[0] * cofactors[0]) + std::abs(m[1] * cofactors[3]) + std::abs(m[2] * cofactors[6]);
  const double determinant = m[0] * cofactors[0] + m[1] * cofactors[3] + m[2] * cofactors[6];
  // Written as a negation so that NaN, which a divisor of 0 in SquareToQuad() can lead to, throws
  // too.
  if (!(std::abs(determinant) > terms * 1e-12)) {
    throw ArgumentException("Three corners of a quadrilateral lie on one line.");
  }
  return map;
}

}  // namespace korvo::scanner
