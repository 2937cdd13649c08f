/*
 * Helpers for points, lines, angles and pixel sets, mostly independent of each other. Line angles
 * repeat after half a turn, and several functions fold their results for that reason, while
 * AngleDiff works on full turns. Two parts belong together: AccumulateContrast collects contrast
 * in four directions, which EstimateAngle turns into one angle, and IntBounds keeps the outermost
 * points that it has been given.
 */
#include "extras/scanner/more_geometry.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>

#include "common/errors.h"

namespace korvo::scanner {
namespace {

constexpr double kPi = std::numbers::pi;

}  // namespace

namespace Geometry {

double ManhattanF(PointF a, PointF b) { return std::abs(a.x - b.x) + std::abs(a.y - b.y); }

// The result is 0 to pi, without a sign. Rounding can push the cosine slightly past 1, where acos
// has no value, hence the clamp. The vertex must differ from both other points.
double AngleAt(AnyPoint vertex, AnyPoint b, AnyPoint c) {
  const double dot = (b.x - vertex.x) * (c.x - vertex.x) + (b.y - vertex.y) * (c.y - vertex.y);
  const double cosine = dot / (Distance(vertex, b) * Distance(vertex, c));
  return std::acos(std::clamp(cosine, -1.0, 1.0));
}

// Points on one line count as a left turn too. (0, 0), (1, 0), (0, 1) gives 1 and is true, though
// with y downwards that turn looks clockwise.
bool IsLeftTurn(PointF a, PointF b, PointF c) {
  return (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y) >= 0;
}

double PerpendicularAngle(double angle) {
  return std::atan(PerpendicularThrough(PointF{}, angle).slope);
}

// Positive where y is above the line's value, for a positive cosine: with angle 0 and intercept 3,
// the point (5, 7) gives 4.
double SignedDistance(AnyPoint p, const LineRecord& line) {
  return (p.y - line.intercept) * std::cos(line.angle) - p.x * std::sin(line.angle);
}

double AcuteAngleBetween(const LineRecord& a, const LineRecord& b) {
  return AngleDifference(a.angle, b.angle);
}

std::optional<Point> IntersectAtPixel(const LineRecord& a, const LineRecord& b) {
  const auto p = Intersect(a, b);
  if (!p) return std::nullopt;
  return Point{ToInt(std::nearbyint(p->x)), ToInt(std::nearbyint(p->y))};
}

// The mean is weighted, and the weights add up so that results can be merged again. 80 degrees
// with weight 1 and -80 with weight 3 become 80 and 100, their mean is 95, and the result is
// folded to -85.
std::optional<WeightedAngle> MergeAngles(WeightedAngle a, WeightedAngle b, double maxDifference) {
  if (AngleDifference(a.angle, b.angle) > maxDifference) return std::nullopt;
  if (std::abs(a.angle - b.angle) > kPi / 2) {  // across the vertical, where line angles wrap
    if (a.angle < 0) a.angle += kPi;
    if (b.angle < 0) b.angle += kPi;
  }
  const double weight = a.weight + b.weight;
  const double angle = (a.weight * a.angle + b.weight * b.angle) / weight;
  return WeightedAngle{angle > kPi / 2 ? angle - kPi : angle, weight};
}

// Tells whether the segments overlap when a is projected onto the line of b, at right angles to a;
// the gap between them is not limited. With tolerance 3, (0, 0) to (10, 0) and (12, 5) to (20, 5)
// pass: (10, 5) is 2 and 10 away from the ends of b, within 8 + 3.
bool SegmentsNear(const Segment& a, const Segment& b, double tolerance) {
  if (SegmentDistance(a, b) == 0) return true;
  const LineRecord lineA = LineThrough(a.first, a.second), lineB = LineThrough(b.first, b.second);
  const auto project = [&](AnyPoint end) -> AnyPoint {
    constexpr PointF nowhere{1e9f, 1e9f};
    return Intersect(PerpendicularThrough(end, lineA.angle), lineB).value_or(nowhere);
  };
  const AnyPoint first = project(a.first), second = project(a.second);
  const auto within = [&](AnyPoint p, double limit) {
    return Distance(b.first, p) <= limit && Distance(b.second, p) <= limit;
  };
  const double length = Distance(b.first, b.second) + tolerance;
  if (within(first, length) || within(second, length)) return true;
  const double projected = Distance(first, second) + tolerance;
  // Catches a segment b that lies well inside the projection of a, where neither projected end is
  // near it.
  return within(first, projected) && within(second, projected);
}

PointFPair PointAlong(const LineRecord& line, double distance, PointF p) {
  // Turns the direction so that, for a positive distance, the first point is never left of the
  // second.
  const double side = std::cos(line.angle) < 0 ? -distance : distance;
  const float dx = static_cast<float>(side * std::cos(line.angle));
  const float dy = static_cast<float>(side * std::sin(line.angle));
  return {{p.x + dx, p.y + dy}, {p.x - dx, p.y - dy}};
}

PointF PointOnLine(const LineRecord& line, PointF p, PointF reference, bool farther,
                   double distance) {
  const auto [first, second] = PointAlong(line, distance, p);
  const bool firstFarther = Distance(reference, first) > Distance(reference, second);
  return firstFarther == farther ? first : second;
}

}  // namespace Geometry

namespace AngleUtil {

// The tangent repeats every pi, so any angle folds to a line angle from 0 to pi: -1 becomes 2.14.
float FoldToPi(float angle) {
  const double folded = std::atan(std::tan(static_cast<double>(angle)));
  return static_cast<float>(folded < 0 ? folded + kPi : folded);
}

double AngleDiff(double a, double b) {
  const double difference = std::remainder(a - b, 2 * kPi);
  // Half a turn can come out with either sign; it is made pi, so results lie above -pi and up to
  // pi.
  return difference <= -kPi ? kPi : difference;
}

double AngleDiffAbs(double a, double b) { return std::abs(AngleDiff(a, b)); }

}  // namespace AngleUtil

namespace OrientationEstimator {
namespace {

// Perpendicular directions keep only what one has more than the other.
template <typename T>
void KeepExcess(std::array<T, 4>& values) {
  for (const int i : {0, 1}) {
    const T common = std::min(values[i], values[i + 2]);
    values[i] -= common;
    values[i + 2] -= common;
  }
}

}  // namespace

void AccumulateContrast(std::span<const Point> points, const GrayImage& image, Contrasts& sums) {
  const int width = image.Width();
  for (const auto& [x, y] : points) {
    if (x <= 0 || x >= width - 1 || y <= 0 || y >= image.Height() - 1) continue;
    const uint8_t* p = image.Row(y) + x;
    const auto contrast = [&](int step) {
      return std::abs(p[-step] - *p) + std::abs(p[step] - *p);
    };
    // Slot 0 compares the pixels above and below, which differ at a level edge, and EstimateAngle
    // reads it as angle 0. The steps go through memory, so rows must be width apart.
    std::array<int, 4> edges{contrast(width), contrast(width + 1), contrast(1),
                             contrast(width - 1)};
    KeepExcess(edges);
    for (int i = 0; i < 4; ++i) sums[i] += static_cast<float>(edges[i]);
  }
}

float EstimateAngle(Contrasts sums) {
  constexpr std::array<float, 4> kAngles{0, static_cast<float>(kPi / 4),
                                         static_cast<float>(kPi / 2), static_cast<float>(-kPi / 4)};
  KeepExcess(sums);
  // The neighbours of the main direction are perpendicular to each other, so KeepExcess has left
  // at most one of them above 0. Sums of 8, 4, 0, 0 give 0 + 4 / 8 * pi / 8 = pi / 16.
  const int main = static_cast<int>(std::max_element(sums.begin(), sums.end()) - sums.begin());
  const int before = (main + 3) % 4, after = (main + 1) % 4;
  // It leans to the stronger neighbour by up to an eighth of a half turn.
  const float lean = sums[after] >= sums[before] ? sums[after] : -sums[before];
  return kAngles[main] + lean / sums[main] * static_cast<float>(kPi / 8);
}

}  // namespace OrientationEstimator

namespace PointSetGrower {

// Spreads in waves over cells of value 0, eight neighbours each, and sets them to 1. Seeds are
// counted but not marked, so their cells should already be non-zero or they are counted again.
int Grow(MaskGrid& grid, std::vector<Point> seeds, std::vector<Point>* output, int maxOutput) {
  std::vector<Point> wave = std::move(seeds), next;
  int total = 0;
  while (!wave.empty()) {
    total += static_cast<int>(wave.size());
    // The limit is tested before a whole wave is added, so output may end up longer; the count
    // goes on regardless.
    if (output && static_cast<int>(output->size()) <= maxOutput) {
      output->insert(output->end(), wave.begin(), wave.end());
    }
    next.clear();
    for (const Point p : wave) {
      for (int y = std::max(p.y - 1, 0); y <= std::min(p.y + 1, grid.Height() - 1); ++y) {
        for (int x = std::max(p.x - 1, 0); x <= std::min(p.x + 1, grid.Width() - 1); ++x) {
          uint8_t& cell = grid.Row(y)[x];
          if (cell != 0) continue;
          cell = 1;
          next.push_back({x, y});
        }
      }
    }
    wave.swap(next);
  }
  return total;
}

}  // namespace PointSetGrower

IntBounds::IntBounds(std::span<const Point> points) {
  if (points.empty()) throw ArgumentException("No points have no bounds.");
  top = bottom = left = right = points[0];
  IncludeAll(points);
}

void IntBounds::Include(Point p) {
  if (p.y < top.y) top = p;
  if (p.y > bottom.y) bottom = p;
  if (p.x < left.x) left = p;
  if (p.x > right.x) right = p;
}

void IntBounds::IncludeAll(std::span<const Point> points) {
  for (const Point p : points) Include(p);
}

// The outermost points of both sets together are among the outermost of each, so four points are
// enough.
void IntBounds::Merge(const IntBounds& other) {
  for (const Point p : {other.top, other.bottom, other.left, other.right}) Include(p);
}

Rectangle IntBounds::ToRectangle() const {
  return {left.x, top.y, right.x - left.x + 1, bottom.y - top.y + 1};
}

}  // namespace korvo::scanner
