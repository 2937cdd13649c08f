#include "scanner/matrix/ray_outline.h"

#include <emmintrin.h>

#include <algorithm>
#include <bit>
#include <complex>
#include <numbers>

namespace korvo::scanner {

int* FindEdges(const uint8_t* row, int width, int* edge) {
  *edge++ = 0;
  int x = 1;
  for (; x + 16 <= width; x += 16) {
    const __m128i here = _mm_loadu_si128(reinterpret_cast<const __m128i*>(row + x));
    const __m128i before = _mm_loadu_si128(reinterpret_cast<const __m128i*>(row + x - 1));
    // One bit for each pixel that differs from the one before.
    unsigned changes = _mm_movemask_epi8(_mm_xor_si128(here, before));
    for (; changes != 0; changes &= changes - 1) *edge++ = x + std::countr_zero(changes);
  }
  for (; x < width; ++x) {
    if (row[x] != row[x - 1]) *edge++ = x;
  }
  *edge = width;
  return edge;
}

const std::array<PointF, RayOutline::kRays>& RayOutline::Directions() {
  static const auto kDirections = [] {
    std::array<PointF, kRays> directions;
    for (int i = 0; i < kRays; ++i) {
      const double angle = 2 * std::numbers::pi * i / kRays;
      directions[i] = {static_cast<float>(std::cos(angle)), static_cast<float>(std::sin(angle))};
    }
    return directions;
  }();
  return kDirections;
}

PointF RayOutline::CentreOffset() const {
  PointF offset;
  int pairs = 0;
  for (int i = 0; i < kRays / 2; ++i) {
    const float ahead = edge[i], back = edge[i + kRays / 2];
    if (ahead == 0 || back == 0) continue;
    offset.x += (ahead - back) * Directions()[i].x;
    offset.y += (ahead - back) * Directions()[i].y;
    ++pairs;
  }
  if (pairs == 0) return {};
  return {offset.x / pairs, offset.y / pairs};
}

// Takes the outline for a parallelogram and gives its modules' two sides: first the ellipse with
// the same moments, which leaves open how the sides are turned; then, where that ellipse is a
// circle, the corners are where the outline reaches farthest.
std::optional<std::array<PointF, 2>> RayOutline::FindSides() const {
  double area = 0, xx = 0, xy = 0, yy = 0;
  for (int i = 0; i < kRays; ++i) {
    const double r = Module(i), square = r * r;
    const PointF d = Directions()[i];
    area += square / 2;
    xx += square * square / 4 * d.x * d.x;
    xy += square * square / 4 * d.x * d.y;
    yy += square * square / 4 * d.y * d.y;
  }
  if (area == 0) return std::nullopt;
  // The square from -1 to 1 has moments of 1/3. The root of a symmetric matrix, in closed form.
  xx *= 3 / area, xy *= 3 / area, yy *= 3 / area;
  const double root = std::sqrt(std::max(xx * yy - xy * xy, 0.0));
  const double scale = std::sqrt(xx + yy + 2 * root);
  const double a = (xx + root) / scale, b = xy / scale, c = (yy + root) / scale;
  const double determinant = a * c - b * b;
  if (!(determinant > 0)) return std::nullopt;

  std::complex<double> corners = 0;
  for (int i = 0; i < kRays; ++i) {
    const PointF d = Directions()[i];
    const std::complex<double> p(c * d.x - b * d.y, a * d.y - b * d.x);
    const double length = std::sqrt(std::norm(p));
    const std::complex<double> turn = p * p / (length * length);
    // On a circle all of these are equal.
    const double reach = Module(i) * length / determinant;
    corners += (reach - 1.12) * turn * turn;
  }
  const double turn = std::arg(-corners) / 4, u = std::cos(turn), v = std::sin(turn);
  return std::array{PointF{static_cast<float>(a * u + b * v), static_cast<float>(b * u + c * v)},
                    PointF{static_cast<float>(b * u - a * v), static_cast<float>(c * u - b * v)}};
}

RayOutline::Stray RayOutline::StrayFrom(const std::array<PointF, 2>& sides) const {
  const auto [u, v] = sides;
  const float determinant = std::abs(u.x * v.y - u.y * v.x);
  Stray stray;
  for (int i = 0; i < kRays; ++i) {
    const PointF d = Directions()[i];
    const float along = std::abs(d.x * v.y - d.y * v.x) / determinant;
    const float across = std::abs(d.y * u.x - d.x * u.y) / determinant;
    const float module = Module(i);
    stray.square += std::abs(module * std::max(along, across) - 1) / kRays;
    stray.round += std::abs(module * std::hypot(along, across) / kRoundWidth - 1) / kRays;
  }
  return stray;
}

}  // namespace korvo::scanner
