/*
 * Builds, combines and inverts affine matrices, and adds a few calculations on points. A point is
 * a row to the left of the matrix: x becomes x * m11 + y * m21 + dx, and y becomes x * m12 + y *
 * m22 + dy. Scaling, translation and rotation each make a small matrix and leave it to Multiply to
 * put it before or after the present one.
 */
#include "common/matrix.h"

#include <cmath>
#include <limits>
#include <numbers>

#include "common/errors.h"

namespace korvo {

namespace {

// `first` acts on points before `second`.
AffineMatrix Product(const AffineMatrix& first, const AffineMatrix& second) {
  return {first.m11 * second.m11 + first.m12 * second.m21,
          first.m11 * second.m12 + first.m12 * second.m22,
          first.m21 * second.m11 + first.m22 * second.m21,
          first.m21 * second.m12 + first.m22 * second.m22,
          first.dx * second.m11 + first.dy * second.m21 + second.dx,
          first.dx * second.m12 + first.dy * second.m22 + second.dy};
}

AffineMatrix Rotation(float degrees) {
  // Quarter and half turns are written out, because the sine and cosine of a rounded angle would
  // leave tiny values in place of 0.
  if (degrees == 90 || degrees == -270) return {0, 1, -1, 0, 0, 0};
  if (degrees == -90 || degrees == 270) return {0, -1, 1, 0, 0, 0};
  if (degrees == 180 || degrees == -180) return {-1, 0, 0, -1, 0, 0};
  const double radians = degrees * std::numbers::pi / 180;
  const double cosine = std::cos(radians);
  // Whole turns, whose sine is not quite 0.
  if (cosine == 1) return {};
  const auto c = static_cast<float>(cosine), s = static_cast<float>(std::sin(radians));
  return {c, s, -s, c, 0, 0};
}

}  // namespace

AffineMatrix AffineMatrix::Invert() const {
  const double det = GetDeterminant();
  // The second test also refuses NaN, which is not equal to 0.
  if (det == 0 || !std::isfinite(det)) {
    throw InvalidOperationException("A matrix with the determinant " + std::to_string(det) +
                                    " has no inverse.");
  }
  // In double, so that the products below lose less. For {2, 0, 0, 2, 10, 0} the determinant is 4,
  // and the inverse is {0.5, 0, 0, 0.5, -5, 0}.
  const double a = m11, b = m12, c = m21, d = m22, x = dx, y = dy;
  return {static_cast<float>(d / det),
          static_cast<float>(-b / det),
          static_cast<float>(-c / det),
          static_cast<float>(a / det),
          static_cast<float>((c * y - d * x) / det),
          static_cast<float>((b * x - a * y) / det)};
}

PointF AffineMatrix::TransformPoint(PointF p) const {
  return {p.x * m11 + p.y * m21 + dx, p.x * m12 + p.y * m22 + dy};
}

void AffineMatrix::TransformPoints(std::span<PointF> points) const {
  for (PointF& point : points) point = TransformPoint(point);
}

// Prepending lets other act on points before the present matrix, appending after it. Product
// returns a new matrix, so other may be this one.
void AffineMatrix::Multiply(const AffineMatrix& other, MatrixOrder order) {
  *this = order == MatrixOrder::kPrepend ? Product(other, *this) : Product(*this, other);
}

void AffineMatrix::Scale(float sx, float sy, MatrixOrder order) {
  Multiply({sx, 0, 0, sy, 0, 0}, order);
}

void AffineMatrix::Translate(float tx, float ty, MatrixOrder order) {
  Multiply({1, 0, 0, 1, tx, ty}, order);
}

void AffineMatrix::Rotate(float degrees, MatrixOrder order) { Multiply(Rotation(degrees), order); }

// Steps that are prepended act in reverse order: the centre goes to the origin, the turn follows,
// and the centre goes back. At 90 degrees around (10, 0), the point (11, 0) becomes (1, 0), (0, 1)
// and then (10, 1).
void AffineMatrix::RotateAtPrepend(float degrees, PointF center) {
  TranslatePrepend(center.x, center.y);
  RotatePrepend(degrees);
  TranslatePrepend(-center.x, -center.y);
}

AffineMatrix AffineMatrix::RectToRect(const RectangleF& source, const RectangleF& target) {
  AffineMatrix matrix;
  // The middle of source goes to the origin, is scaled there and moves to the middle of target.
  // Both sides of source must differ from 0, as they are divisors.
  matrix.TranslatePrepend(-(source.x + source.width / 2), -(source.y + source.height / 2));
  matrix.Scale(target.width / source.width, target.height / source.height, MatrixOrder::kAppend);
  matrix.Translate(target.x + target.width / 2, target.y + target.height / 2, MatrixOrder::kAppend);
  return matrix;
}

AffineMatrix AffineMatrix::FromRectToParallelogram(std::span<const PointF> points,
                                                   const RectangleF& r) {
  if (points.size() != 3) {
    throw ArgumentException("A parallelogram is given by 3 points, not " +
                            std::to_string(points.size()) + ".");
  }
  const PointF p0 = points[0], p1 = points[1], p2 = points[2];
  // The points are where the top left, top right and bottom left corners of r go; the fourth
  // corner follows from them. The width and height of r are divisors and must not be 0.
  AffineMatrix m{(p1.x - p0.x) / r.width,
                 (p1.y - p0.y) / r.width,
                 (p2.x - p0.x) / r.height,
                 (p2.y - p0.y) / r.height,
                 0,
                 0};
  // Chosen so that the corner of r lands on p0. With r = {10, 0, 5, 5} and the points (0, 0), (10,
  // 0), (0, 10), m11 is 2 and dx is -20.
  m.dx = p0.x - (m.m11 * r.x + m.m21 * r.y);
  m.dy = p0.y - (m.m12 * r.x + m.m22 * r.y);
  return m;
}

namespace GeometryMath {

RectangleF GetBounds(std::span<const PointF> points) {
  if (points.empty()) return {};
  // Starts from a real point, because starting from zeros would draw the origin into the bounds.
  PointF low = points[0], high = points[0];
  for (const PointF& p : points) {
    low = {std::min(low.x, p.x), std::min(low.y, p.y)};
    high = {std::max(high.x, p.x), std::max(high.y, p.y)};
  }
  return {low.x, low.y, high.x - low.x, high.y - low.y};
}

float Distance(PointF a, PointF b) {
  // Squared in double, where the square of a finite float cannot overflow.
  const double x = b.x - a.x, y = b.y - a.y;
  return static_cast<float>(std::sqrt(x * x + y * y));
}

PointF CubicBezierPoint(PointF p0, PointF p1, PointF p2, PointF p3, double t) {
  const double u = 1 - t;
  // The weights add up to 1; for t = 0.5 they are 1/8, 3/8, 3/8 and 1/8. t is not clamped, and
  // values outside 0 to 1 continue the curve.
  const double b0 = u * u * u, b1 = 3 * t * u * u, b2 = 3 * t * t * u, b3 = t * t * t;
  return {static_cast<float>(b0 * p0.x + b1 * p1.x + b2 * p2.x + b3 * p3.x),
          static_cast<float>(b0 * p0.y + b1 * p1.y + b2 * p2.y + b3 * p3.y)};
}

// The ray starts at a and runs through b without end; the segment is c to d. Without a hit both
// coordinates are NaN, which a caller must test for with isnan, as NaN equals nothing.
PointF RaySegmentIntersection(PointF a, PointF b, PointF c, PointF d) {
  constexpr double kSlack = 1e-10;
  constexpr float kNan = std::numeric_limits<float>::quiet_NaN();
  const double rayX = b.x - a.x, rayY = b.y - a.y;
  const double edgeX = d.x - c.x, edgeY = d.y - c.y;
  const double fromX = a.x - c.x, fromY = a.y - c.y;
  const double cross = edgeY * rayX - edgeX * rayY;
  // Parallel lines, even where they coincide, and a ray or segment without length.
  if (cross == 0) return {kNan, kNan};
  // s counts lengths of a to b along the ray, and u is the share of the way from c to d. For a ray
  // from (0, 0) through (1, 0) and a segment from (2, -1) to (2, 1), s is 2 and u is 0.5, a hit at
  // (2, 0).
  const double s = (edgeX * fromY - edgeY * fromX) / cross;
  const double u = (fromY * rayX - fromX * rayY) / cross;
  // Written so that NaN is no hit.
  if (!(s >= -kSlack && u >= -kSlack && u <= 1 + kSlack)) return {kNan, kNan};
  return {static_cast<float>(a.x + s * rayX), static_cast<float>(a.y + s * rayY)};
}

}  // namespace GeometryMath

}  // namespace korvo
