/*
 * Relates the patterns of a QR Code by plane geometry: which finder side leads to a target, where
 * the fourth corner falls, and how far an alignment pattern lies from its expected place.
 */
#include "scanner/matrix/qr/qr_corner_geometry.h"

#include <cmath>
#include <utility>

#include "scanner/matrix/qr/finder_frame.h"
#include "scanner/matrix/square_pattern.h"

namespace korvo::scanner::QrCornerGeometry {

OrientedCrossings OrientCrossings(const FinderCandidate& finder, PointF target) {
  const FinderFrame frame = finder;
  PointF first = frame.u, second = frame.v;
  auto [ahead, aside] = frame.InModules(target);
  if (std::abs(aside) > std::abs(ahead)) {
    std::swap(first, second);
    std::swap(ahead, aside);
  }
  if (ahead < 0) first = {-first.x, -first.y};
  // With y running down, a positive cross product means clockwise. For first (1, 0) and second (0,
  // -1) it is -1, so second turns into (0, 1).
  if (first.x * second.y < first.y * second.x) second = {-second.x, -second.y};
  return {first, second};
}

ModuleGrid ThroughFinders(const QrDetectorState& state, int size, float depthB, float depthC) {
  const PointF a = state.a.centre, b = state.b.centre, c = state.c.centre;
  // Where a fourth pattern would be.
  const float w = depthB + depthC - 1;
  // The depths weigh B and C as perspective does. With both 1 this is b + c - a: (10, 0) and (0,
  // 10) seen from (0, 0) give (10, 10).
  const PointF d{(depthB * b.x + depthC * c.x - a.x) / w, (depthB * b.y + depthC * c.y - a.y) / w};
  const float near = 3.5f, far = size - 3.5f;
  return ModuleGrid({size, size}, {PointF{near, near}, {far, near}, {far, far}, {near, far}},
                    {a, b, d, c});
}

std::optional<PointF> FindAlignmentPattern(const ModuleGrid& grid, const GrayImage& image,
                                           PointF place, float reach) {
  const PointF at = grid.At(place.x, place.y);
  const PointF right = grid.At(place.x + 1, place.y), below = grid.At(place.x, place.y + 1);
  // One-module steps taken at this very place, so the search follows the grid's local tilt and
  // scale.
  const PointF u{right.x - at.x, right.y - at.y}, v{below.x - at.x, below.y - at.y};
  // Most are where they should be.
  const auto near = SquarePattern::kAlignment.Find(image, at, u, v, 1.5f, 0.85f);
  return near ? near : SquarePattern::kAlignment.Find(image, at, u, v, reach, 0.6f);
}

}  // namespace korvo::scanner::QrCornerGeometry
