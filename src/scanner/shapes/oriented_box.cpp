/*
 * Measures points along and across a given angle, and turns such positions back into places in the
 * image. Fit rotates the points onto the two axes and keeps the extremes; At and Corners undo that
 * rotation, Corners with rounding to whole pixels. Crop starts at a corner that At gives it and
 * walks the image from there in steps of one pixel, without blending neighbours.
 */
#include "scanner/shapes/oriented_box.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "common/numbers.h"

namespace korvo::scanner {
namespace {

Point Round(PointD p) { return {ToInt(std::nearbyint(p.x)), ToInt(std::nearbyint(p.y))}; }

}  // namespace

OrientedBox OrientedBox::Fit(std::span<const Point> points, double angle) {
  constexpr double kFar = std::numeric_limits<double>::max();
  const double c = std::cos(angle), s = std::sin(angle);
  // The limits start reversed, so that the first point sets all four; without points they would
  // stay so.
  OrientedBox box{angle, kFar, -kFar, kFar, -kFar};
  for (const Point p : points) {
    const double along = p.x * c + p.y * s, across = p.y * c - p.x * s;
    box.alongMin = std::min(box.alongMin, along);
    box.alongMax = std::max(box.alongMax, along);
    box.acrossMin = std::min(box.acrossMin, across);
    box.acrossMax = std::max(box.acrossMax, across);
  }
  return box;
}

PointD OrientedBox::At(double along, double across) const {
  const double c = std::cos(angle), s = std::sin(angle);
  return {FromMiddles(along * c - across * s), FromMiddles(along * s + across * c)};
}

void OrientedBox::Unite(const OrientedBox& other) {
  alongMin = std::min(alongMin, other.alongMin);
  alongMax = std::max(alongMax, other.alongMax);
  acrossMin = std::min(acrossMin, other.acrossMin);
  acrossMax = std::max(acrossMax, other.acrossMax);
}

std::array<Point, 4> OrientedBox::Corners() const {
  const double c = std::cos(angle), s = std::sin(angle);
  const auto corner = [&](double along, double across) {
    return Round({along * c - across * s, along * s + across * c});
  };
  const Point startLow = corner(alongMin, acrossMin), startHigh = corner(alongMin, acrossMax);
  const Point endLow = corner(alongMax, acrossMin), endHigh = corner(alongMax, acrossMax);
  // At an angle of pi/2, x is -across and y is along, so startHigh has both the smallest x and the
  // smallest y: it is the top left.
  if (std::abs(angle) <= std::numbers::pi / 4) return {startLow, endLow, startHigh, endHigh};
  if (angle > 0) return {startHigh, startLow, endHigh, endLow};
  return {endLow, endHigh, startLow, startHigh};
}

GrayImage OrientedBox::Crop(const GrayImage& image, int margin, uint8_t fill) const {
  // A width of 20 and a margin of 5 give 26 columns: 0 to 20 cross the box from side to side, 21
  // to 25 lie beyond it.
  const double columns = std::nearbyint(Width()) + margin + 1, rows = std::nearbyint(Length());
  // Enough for any box inside the image with a strip of quiet zone beside it.
  const double limit = image.Width() + image.Height() + 400.0;
  // Compared while still doubles, before they become the size of an allocation.
  if (columns > limit || rows > limit) return {};
  GrayImage crop(ToInt(columns), ToInt(rows), fill);

  // Upright is the smaller turn: rows run down the length where it points down, up where it
  // points up.
  const double sign = angle >= 0 ? 1 : -1;
  const PointD origin = angle >= 0 ? At(alongMin, acrossMax) : At(alongMax, acrossMin);
  const PointD row{sign * std::cos(angle), sign * std::sin(angle)}, column = Across(row) * -1;
  for (int i = 0; i < crop.Height(); ++i) {
    uint8_t* out = crop.Row(i);
    const PointD start = origin + row * i;
    for (int j = 0; j < crop.Width(); ++j) {
      const double x = start.x + j * column.x, y = start.y + j * column.y;
      // Tested before the cast, which would turn -0.5 into pixel 0.
      if (x < 0 || y < 0 || x >= image.Width() || y >= image.Height()) continue;
      out[j] = image.Row(static_cast<int>(y))[static_cast<int>(x)];
    }
  }
  return crop;
}

}  // namespace korvo::scanner
