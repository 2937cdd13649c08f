#include "scanner/imaging/perspective.h"

#include <cmath>

#include "common/errors.h"
#include "common/numbers.h"

namespace korvo::scanner {
namespace {

// Calls pixel(target, x, y) for every pixel whose middle lies inside `source`, or less than half a
// pixel beside it. x and y count from the middle of the first pixel there.
template <typename Pixel>
GrayImage Resample(const GrayImage& source, Size size, const PerspectiveTransform& map,
                   uint8_t fill, Pixel pixel) {
  GrayImage result(size.width, size.height, fill);
  const auto& m = map.Matrix();
  const double width = source.Width(), height = source.Height();
  for (int row = 0; row < size.height; ++row) {
    const double v = FromMiddles<double>(row);
    const double rowX = m[1] * v + m[2], rowY = m[4] * v + m[5], rowW = m[7] * v + m[8];
    uint8_t* out = result.Row(row);
    for (int column = 0; column < size.width; ++column) {
      const double u = FromMiddles<double>(column), scale = 1 / (m[6] * u + rowW);
      const double x = ToMiddles((m[0] * u + rowX) * scale);
      const double y = ToMiddles((m[3] * u + rowY) * scale);
      // Written so that what is not a number lies outside.
      if (x > -1 && x < width && y > -1 && y < height) {
        pixel(out[column], std::max(x, 0.0), std::max(y, 0.0));
      }
    }
  }
  return result;
}

PerspectiveTransform RectangleToQuad(Size size, const PointQuad& quad) {
  const float first = FromMiddles(0.0f);
  const float right = FromMiddles<float>(size.width - 1),
              bottom = FromMiddles<float>(size.height - 1);
  return Homography::FromQuads({{{first, first}, {right, first}, {right, bottom}, {first, bottom}}},
                               quad);
}

}  // namespace

// Heckbert, Fundamentals of Texture Mapping and Image Warping, 2.2.3.
PerspectiveTransform PerspectiveTransform::SquareToQuad(const PointQuad& quad) {
  const double x0 = quad[0].x, x1 = quad[1].x, x2 = quad[2].x, x3 = quad[3].x;
  const double y0 = quad[0].y, y1 = quad[1].y, y2 = quad[2].y, y3 = quad[3].y;
  const double dx3 = x0 - x1 + x2 - x3, dy3 = y0 - y1 + y2 - y3;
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

PerspectiveTransform PerspectiveTransform::Adjoint() const {
  const auto& [a, b, c, d, e, f, g, h, i] = m_;
  return PerspectiveTransform({e * i - f * h, c * h - b * i, b * f - c * e,  //
                               f * g - d * i, a * i - c * g, c * d - a * f,  //
                               d * h - e * g, b * g - a * h, a * e - b * d});
}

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

PointF PerspectiveTransform::MapPoint(PointF p) const {
  const auto [x, y] = Map(p.x, p.y);
  return {static_cast<float>(x), static_cast<float>(y)};
}

Point PerspectiveTransform::MapPoint(Point p) const {
  const auto [x, y] = Map(p.x, p.y);
  return {ToInt(x + 0.5), ToInt(y + 0.5)};
}

void PerspectiveTransform::TransformPoints(std::span<PointF> points) const {
  for (PointF& p : points) p = MapPoint(p);
}

void GridBoundsTransform::TransformPoints(std::span<PointF> points) const {
  inner_.TransformPoints(points);
  for (PointF& p : points) CheckAndNudge(p);
}

PointF GridBoundsTransform::MapPoint(PointF p) const {
  TransformPoints({&p, 1});
  return p;
}

void GridBoundsTransform::CheckAndNudge(PointF& p) const {
  const auto nudge = [](float& value, int length) {
    if (!(value > -2 && value < length + 1.0)) {
      throw InvalidOperationException("The grid lies outside the image.");
    }
    if (value < 0) value = 0;
    if (value >= length) value = static_cast<float>(length - 1);
  };
  nudge(p.x, image_.width);
  nudge(p.y, image_.height);
}

PerspectiveTransform Homography::FromQuads(const PointQuad& from, const PointQuad& to) {
  const auto map = PerspectiveTransform::SquareToQuad(to).Times(
      PerspectiveTransform::SquareToQuad(from).Adjoint());
  const auto& m = map.Matrix();
  // A determinant of 0 that rounding has moved a little.
  const auto cofactors = map.Adjoint().Matrix();
  const double terms =
      std::abs(m[0] * cofactors[0]) + std::abs(m[1] * cofactors[3]) + std::abs(m[2] * cofactors[6]);
  const double determinant = m[0] * cofactors[0] + m[1] * cofactors[3] + m[2] * cofactors[6];
  if (!(std::abs(determinant) > terms * 1e-12)) {
    throw ArgumentException("Three corners of a quadrilateral lie on one line.");
  }
  return map;
}

GrayImage Homography::Warp(const GrayImage& source, Size size, const PerspectiveTransform& map,
                           uint8_t fill) {
  const int lastX = source.Width() - 1, lastY = source.Height() - 1;
  return Resample(source, size, map, fill, [&](uint8_t& target, double x, double y) {
    const int left = static_cast<int>(x), top = static_cast<int>(y);
    const double fx = x - left, fy = y - top;
    const uint8_t* upper = source.Row(top);
    const uint8_t* lower = source.Row(std::min(top + 1, lastY));
    const int right = std::min(left + 1, lastX);
    const double a = upper[left] + fx * (upper[right] - upper[left]);
    const double b = lower[left] + fx * (lower[right] - lower[left]);
    target = static_cast<uint8_t>(a + fy * (b - a) + 0.5);
  });
}

GrayImage Homography::WarpNearest(const GrayImage& source, Size size,
                                  const PerspectiveTransform& map, uint8_t fill) {
  return Resample(source, size, map, fill, [&](uint8_t& target, double x, double y) {
    target = source.Row(std::min(
        static_cast<int>(FromMiddles(y)),
        source.Height() - 1))[std::min(static_cast<int>(FromMiddles(x)), source.Width() - 1)];
  });
}

GrayImage Homography::ExtractQuad(const GrayImage& source, Size size, const PointQuad& quad,
                                  uint8_t fill) {
  return Warp(source, size, RectangleToQuad(size, quad), fill);
}

GrayImage Homography::ExtractQuadNearest(const GrayImage& source, Size size, const PointQuad& quad,
                                         uint8_t fill) {
  return WarpNearest(source, size, RectangleToQuad(size, quad), fill);
}

}  // namespace korvo::scanner
