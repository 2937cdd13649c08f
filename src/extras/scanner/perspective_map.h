#pragma once

#include <span>

#include "common/geometry.h"
#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/perspective.h"

// Points and whole pictures taken through a projective map.
namespace korvo::scanner {

class PerspectiveMap : public PerspectiveTransform {
 public:
  PerspectiveMap(const PerspectiveTransform& transform) : PerspectiveTransform(transform) {}

  BasicPoint<double> Map(double x, double y) const;
  PointF MapPoint(PointF p) const;
  // To the nearest pixel.
  Point MapPoint(Point p) const;
  void TransformPoints(std::span<PointF> points) const;
};

// Maps the points of a grid into an image. A point up to one pixel outside moves onto the border;
// one farther off, or that is not a number, throws InvalidOperationException.
class GridBoundsTransform {
 public:
  GridBoundsTransform(const PerspectiveMap& inner, Size image) : inner_(inner), image_(image) {}

  void TransformPoints(std::span<PointF> points) const;
  PointF MapPoint(PointF p) const;

 private:
  void CheckAndNudge(PointF& p) const;

  PerspectiveMap inner_;
  Size image_;
};

// Each pixel of the result, which has the given size, shows the place of `source` that `map` takes
// it to, or `fill` where that lies outside.
namespace Homography {

GrayImage Warp(const GrayImage& source, Size size, const PerspectiveTransform& map, uint8_t fill);
GrayImage WarpNearest(const GrayImage& source, Size size, const PerspectiveTransform& map,
                      uint8_t fill);

// The quadrilateral straightened: the middles of the result's corner pixels show its corners.
GrayImage ExtractQuad(const GrayImage& source, Size size, const PointQuad& quad, uint8_t fill);
GrayImage ExtractQuadNearest(const GrayImage& source, Size size, const PointQuad& quad,
                             uint8_t fill);

}  // namespace Homography
}  // namespace korvo::scanner
