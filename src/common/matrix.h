#pragma once

#include <span>

#include "common/geometry.h"

namespace korvo {

// Whether a new operation acts on points before the transform that stands, or after it.
enum class MatrixOrder { kPrepend = 0, kAppend = 1 };

// An affine transform of row vectors: x' = x*m11 + y*m21 + dx, y' = x*m12 + y*m22 + dy.
// The y axis grows downwards, so a positive angle turns clockwise. A new matrix is the identity.
struct AffineMatrix {
  float m11 = 1, m12 = 0;
  float m21 = 0, m22 = 1;
  float dx = 0, dy = 0;

  bool operator==(const AffineMatrix&) const = default;
  bool IsIdentity() const { return *this == AffineMatrix(); }
  double GetDeterminant() const { return m11 * m22 - m21 * m12; }
  // Throws InvalidOperationException for a matrix without an inverse.
  AffineMatrix Invert() const;

  PointF TransformPoint(PointF point) const;
  void TransformPoints(std::span<PointF> points) const;

  void Multiply(const AffineMatrix& other, MatrixOrder order);
  void Scale(float sx, float sy, MatrixOrder order);
  void Translate(float tx, float ty, MatrixOrder order);
  // Quarter turns are exact.
  void Rotate(float degrees, MatrixOrder order);

  void MultiplyPrepend(const AffineMatrix& other) { Multiply(other, MatrixOrder::kPrepend); }
  void ScalePrepend(float sx, float sy) { Scale(sx, sy, MatrixOrder::kPrepend); }
  void TranslatePrepend(float tx, float ty) { Translate(tx, ty, MatrixOrder::kPrepend); }
  void RotatePrepend(float degrees) { Rotate(degrees, MatrixOrder::kPrepend); }
  void RotateAtPrepend(float degrees, PointF center);

  // Scales `source` to the size of `target` and puts it there.
  static AffineMatrix RectToRect(const RectangleF& source, const RectangleF& target);
  // Maps the rectangle's upper left, upper right and lower left corner to the three points.
  static AffineMatrix FromRectToParallelogram(std::span<const PointF> points,
                                              const RectangleF& rectangle);
};

namespace GeometryMath {

// All zeros without points.
RectangleF GetBounds(std::span<const PointF> points);
float Distance(PointF a, PointF b);
inline PointF AddPoints(PointF a, PointF b) { return {a.x + b.x, a.y + b.y}; }

PointF CubicBezierPoint(PointF p0, PointF p1, PointF p2, PointF p3, double t);

// Where the ray from `a` through `b` meets the segment from `c` to `d`; NaNs where it does not.
PointF RaySegmentIntersection(PointF a, PointF b, PointF c, PointF d);

}  // namespace GeometryMath

}  // namespace korvo
