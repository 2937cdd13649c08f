#pragma once

#include <array>
#include <span>

#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/vectors.h"

namespace korvo::scanner {

// A rectangle at any angle, as a bar or a whole linear symbol lies in an image. Its length runs
// along the bars; its four sides go through the middles of the outermost pixels.
struct OrientedBox {
  double angle = 0;                     // of the length, in radians, -pi/2 to pi/2
  double alongMin = 0, alongMax = 0;    // positions on the axis at `angle` ...
  double acrossMin = 0, acrossMax = 0;  // ... and on the axis a quarter turn further

  // The smallest box at this angle that holds all points. There must be one.
  static OrientedBox Fit(std::span<const Point> points, double angle);

  double Length() const { return alongMax - alongMin; }
  double Width() const { return acrossMax - acrossMin; }
  // The place in the image that lies at these positions.
  PointD At(double along, double across) const;

  // Takes in another box at the same angle.
  void Unite(const OrientedBox& other);
  // Top left, top right, bottom left and bottom right; below and up to 45 degrees the length lies
  // at the top, beyond at the left.
  std::array<Point, 4> Corners() const;

  // The box turned upright: every column runs along its length. `margin` more columns follow on the
  // right; pixels outside the image are `fill`. Empty for a box much larger than the image.
  GrayImage Crop(const GrayImage& image, int margin, uint8_t fill) const;
};

}  // namespace korvo::scanner
