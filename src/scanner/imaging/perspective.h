#pragma once

#include <array>
#include <span>

#include "common/geometry.h"
#include "scanner/imaging/gray_image.h"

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

  BasicPoint<double> Map(double x, double y) const {
    const double w = m_[6] * x + m_[7] * y + m_[8];
    return {(m_[0] * x + m_[1] * y + m_[2]) / w, (m_[3] * x + m_[4] * y + m_[5]) / w};
  }
  PointF MapPoint(PointF p) const;
  // To the nearest pixel.
  Point MapPoint(Point p) const;
  void TransformPoints(std::span<PointF> points) const;

  // Three rows that act on the column (x, y, 1).
  const std::array<double, 9>& Matrix() const { return m_; }

 private:
  explicit PerspectiveTransform(const std::array<double, 9>& m) : m_(m) {}

  std::array<double, 9> m_;
};

using PerspectiveMap = PerspectiveTransform;

// Maps the points of a grid into an image. A point up to one pixel outside moves onto the border;
// one farther off, or that is not a number, throws InvalidOperationException.
class GridBoundsTransform {
 public:
  GridBoundsTransform(const PerspectiveTransform& inner, Size image)
      : inner_(inner), image_(image) {}

  void TransformPoints(std::span<PointF> points) const;
  PointF MapPoint(PointF p) const;

 private:
  void CheckAndNudge(PointF& p) const;

  PerspectiveTransform inner_;
  Size image_;
};

// Pictures seen through such a map. Each pixel of the result, which has the given size, shows the
// place of `source` that `map` takes it to, or `fill` where that lies outside.
namespace Homography {

// Takes the corners of `from` to those of `to`. Throws ArgumentException when three corners of one
// quadrilateral lie on a line.
PerspectiveTransform FromQuads(const PointQuad& from, const PointQuad& to);

GrayImage Warp(const GrayImage& source, Size size, const PerspectiveTransform& map, uint8_t fill);
GrayImage WarpNearest(const GrayImage& source, Size size, const PerspectiveTransform& map,
                      uint8_t fill);

// The quadrilateral straightened: the middles of the result's corner pixels show its corners.
GrayImage ExtractQuad(const GrayImage& source, Size size, const PointQuad& quad, uint8_t fill);
GrayImage ExtractQuadNearest(const GrayImage& source, Size size, const PointQuad& quad,
                             uint8_t fill);

}  // namespace Homography
}  // namespace korvo::scanner
