/*
 * Maps points through a 3 by 3 perspective matrix and draws images through it. The drawing runs
 * backwards: Resample takes each target pixel through the matrix to a place in the source, and
 * Warp or WarpNearest reads the value there. The two extracting methods first build the matrix
 * from the target rectangle to a quad in the source, then draw in the same way.
 * GridBoundsTransform wraps another transform and rejects points that end up too far outside the
 * image.
 */
#include "extras/scanner/perspective_map.h"

#include <algorithm>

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
    // The terms with v stay the same along a row, so they are added up once. The matrix lies row
    // by row: three numbers each for x, y and the divisor.
    const double rowX = m[1] * v + m[2], rowY = m[4] * v + m[5], rowW = m[7] * v + m[8];
    uint8_t* out = result.Row(row);
    for (int column = 0; column < size.width; ++column) {
      const double u = FromMiddles<double>(column), scale = 1 / (m[6] * u + rowW);
      // A divisor of zero gives infinity or NaN, and both fail the range test below.
      const double x = ToMiddles((m[0] * u + rowX) * scale);
      const double y = ToMiddles((m[3] * u + rowY) * scale);
      // Written so that what is not a number lies outside.
      if (x > -1 && x < width && y > -1 && y < height) {
        // Places slightly left of or above the first middle move onto it, so `pixel` never gets a
        // negative coordinate and may truncate.
        pixel(out[column], std::max(x, 0.0), std::max(y, 0.0));
      }
    }
  }
  return result;
}

PerspectiveTransform RectangleToQuad(Size size, const PointQuad& quad) {
  // The corners are the middles of the corner pixels, not the outer edges of the image. They run
  // top left, top right, bottom right, bottom left, and `quad` must keep that order. With a width
  // or height of 1 corners coincide.
  const float first = FromMiddles(0.0f);
  const float right = FromMiddles<float>(size.width - 1),
              bottom = FromMiddles<float>(size.height - 1);
  return Homography::FromQuads({{{first, first}, {right, first}, {right, bottom}, {first, bottom}}},
                               quad);
}

}  // namespace

BasicPoint<double> PerspectiveMap::Map(double x, double y) const {
  const auto& m = Matrix();
  // Points for which this is zero have no finite image.
  const double w = m[6] * x + m[7] * y + m[8];
  return {(m[0] * x + m[1] * y + m[2]) / w, (m[3] * x + m[4] * y + m[5]) / w};
}

PointF PerspectiveMap::MapPoint(PointF p) const {
  const auto [x, y] = Map(p.x, p.y);
  return {static_cast<float>(x), static_cast<float>(y)};
}

Point PerspectiveMap::MapPoint(Point p) const {
  const auto [x, y] = Map(p.x, p.y);
  return {ToInt(x + 0.5), ToInt(y + 0.5)};
}

void PerspectiveMap::TransformPoints(std::span<PointF> points) const {
  for (PointF& p : points) p = MapPoint(p);
}

void GridBoundsTransform::TransformPoints(std::span<PointF> points) const {
  // All points are mapped in place before the first is checked, so after an exception the caller's
  // points are already changed.
  inner_.TransformPoints(points);
  for (PointF& p : points) CheckAndNudge(p);
}

PointF GridBoundsTransform::MapPoint(PointF p) const {
  // `p` is a copy, passed as a span of one, so a single point gets the same check as a list.
  TransformPoints({&p, 1});
  return p;
}

void GridBoundsTransform::CheckAndNudge(PointF& p) const {
  const auto nudge = [](float& value, int length) {
    // With a length of 100, -1.5 is moved to 0 and 100.7 to 99, 99.6 stays as it is, and -2 or 101
    // throws. The negated form makes NaN throw as well.
    if (!(value > -2 && value < length + 1.0)) {
      throw InvalidOperationException("The grid lies outside the image.");
    }
    if (value < 0) value = 0;
    if (value >= length) value = static_cast<float>(length - 1);
  };
  nudge(p.x, image_.width);
  nudge(p.y, image_.height);
}

GrayImage Homography::Warp(const GrayImage& source, Size size, const PerspectiveTransform& map,
                           uint8_t fill) {
  const int lastX = source.Width() - 1, lastY = source.Height() - 1;
  return Resample(source, size, map, fill, [&](uint8_t& target, double x, double y) {
    const int left = static_cast<int>(x), top = static_cast<int>(y);
    const double fx = x - left, fy = y - top;
    const uint8_t* upper = source.Row(top);
    const uint8_t* lower = source.Row(std::min(top + 1, lastY));
    // On the last column or row the neighbour is the pixel itself: with a width of 100, x = 99.3
    // reads column 99 twice.
    const int right = std::min(left + 1, lastX);
    const double a = upper[left] + fx * (upper[right] - upper[left]);
    const double b = lower[left] + fx * (lower[right] - lower[left]);
    // The blend lies between the four pixels, so it fits a byte even after the 0.5 that rounds it.
    target = static_cast<uint8_t>(a + fy * (b - a) + 0.5);
  });
}

GrayImage Homography::WarpNearest(const GrayImage& source, Size size,
                                  const PerspectiveTransform& map, uint8_t fill) {
  return Resample(source, size, map, fill, [&](uint8_t& target, double x, double y) {
    // Resample lets x come close to the full width, where the nearest index would be one too far.
    // With a width of 100, 99.7 is held at column 99.
    target = source.Row(std::min(
        static_cast<int>(FromMiddles(y)),
        source.Height() - 1))[std::min(static_cast<int>(FromMiddles(x)), source.Width() - 1)];
  });
}

GrayImage Homography::ExtractQuad(const GrayImage& source, Size size, const PointQuad& quad,
                                  uint8_t fill) {
  // The map leads from the result to the quad, the direction in which Warp looks up its pixels.
  return Warp(source, size, RectangleToQuad(size, quad), fill);
}

GrayImage Homography::ExtractQuadNearest(const GrayImage& source, Size size, const PointQuad& quad,
                                         uint8_t fill) {
  return WarpNearest(source, size, RectangleToQuad(size, quad), fill);
}

}  // namespace korvo::scanner
