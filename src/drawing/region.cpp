/*
 * Keeps an area as integer polygons and combines areas with the Clipper library. Floats come in
 * through ToCorner, which clamps them and scales them to a grid, and go out through ToPoint. Lists
 * of rectangles, paths and set operations pass through Clipper::Execute, which judges the cost and
 * throws before the library starts, then checks the size of the result. Set operations assign
 * polygons_ only after Execute returns, so a throw there leaves the region as it was. Stored
 * polygons are filled by the non-zero rule, whatever rule a path came with.
 */
#include "drawing/region.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <polyclipping/clipper.hpp>
#include <random>
#include <string>
#include <utility>

#include "common/errors.h"
#include "common/limits.h"

namespace korvo::drawing {

namespace {

constexpr float kUnitsPerPoint = 10'000;
constexpr float kFar = limits::kMaxCoordinate;
// The right and bottom edges come to -kFar + 2 * kFar = kFar, just where ToCorner clamps, so no
// side is cut back.
constexpr RectangleF kEverything = {-kFar, -kFar, 2 * kFar, 2 * kFar};
// How far the chords of a curve may leave it.
constexpr float kTolerance = 0.02f;

}  // namespace

struct PolygonRegion::Clipper {
  static ClipperLib::Paths ToPaths(const std::vector<Polygon>& polygons) {
    ClipperLib::Paths paths;
    for (const Polygon& polygon : polygons) {
      ClipperLib::Path& path = paths.emplace_back();
      for (const Corner& corner : polygon) path.emplace_back(corner.x, corner.y);
    }
    return paths;
  }

  // Fills both operands by the same rule; the result fits the non-zero one.
  static std::vector<Polygon> Execute(ClipperLib::ClipType type, ClipperLib::PolyFillType rule,
                                      const std::vector<Polygon>& subject,
                                      const std::vector<Polygon>& operand = {}) {
    const std::vector<Edge> edges = GetEdges(subject, operand);
    CheckSpans(edges);
    CheckCrossings(edges);
    ClipperLib::Clipper clipper;
    // AddPaths gives false when no path of an operand encloses an area. One such operand is no
    // failure: a union with an empty region must still give the other.
    const bool hasSubject = clipper.AddPaths(ToPaths(subject), ClipperLib::ptSubject, true);
    const bool hasOperand = clipper.AddPaths(ToPaths(operand), ClipperLib::ptClip, true);
    if (!hasSubject && !hasOperand) return {};  // nothing but points and lines
    ClipperLib::Paths solution;
    if (!clipper.Execute(type, solution, rule, rule)) {
      throw InvalidOperationException("The regions cannot be combined.");
    }
    std::vector<Polygon> polygons;
    for (const ClipperLib::Path& path : solution) {
      Polygon& polygon = polygons.emplace_back();
      for (const ClipperLib::IntPoint& point : path) polygon.push_back({point.X, point.Y});
    }
    // CheckCrossings only samples, and skips small inputs, so the true count is checked before it
    // can become the operand of a later call.
    CheckSize(CountCorners(polygons));
    return polygons;
  }

  static size_t CountCorners(const std::vector<Polygon>& polygons) {
    size_t corners = 0;
    for (const Polygon& polygon : polygons) corners += polygon.size();
    return corners;
  }

  static void CheckSize(size_t corners) {
    if (corners <= limits::kMaxRegionCorners) return;
    throw ArgumentException("A region of " + std::to_string(corners) +
                            " corners is beyond the limit of " +
                            std::to_string(limits::kMaxRegionCorners) + ".");
  }

  using Edge = std::pair<Corner, Corner>;

  static std::vector<Edge> GetEdges(const std::vector<Polygon>& subject,
                                    const std::vector<Polygon>& operand) {
    std::vector<Edge> edges;
    for (const auto* polygons : {&subject, &operand}) {
      for (const Polygon& polygon : *polygons) {
        for (size_t i = 0; i < polygon.size(); ++i) {
          edges.emplace_back(polygon[i], polygon[(i + 1) % polygon.size()]);
        }
      }
    }
    return edges;
  }

  // The clipper goes from corner to corner down the page and looks at every edge beside it.
  static void CheckSpans(const std::vector<Edge>& edges) {
    std::vector<int64_t> heights;
    // Each corner starts exactly one edge, so the first ends alone give every height, and indexOf
    // finds each y exactly.
    for (const Edge& edge : edges) heights.push_back(edge.first.y);
    std::sort(heights.begin(), heights.end());
    heights.erase(std::unique(heights.begin(), heights.end()), heights.end());
    const auto indexOf = [&](int64_t y) {
      return std::lower_bound(heights.begin(), heights.end(), y) - heights.begin();
    };
    int64_t spans = 0;
    // Counts steps between distinct heights, not distance: with heights 0, 10 and 500, an edge
    // from 0 to 500 adds 2 and a level edge adds 0.
    for (const auto& [a, b] : edges) spans += std::abs(indexOf(a.y) - indexOf(b.y));
    if (spans <= limits::kMaxRegionSpans) return;
    throw ArgumentException("A region whose edges stand beside " + std::to_string(spans) +
                            " corners is beyond the limit of " +
                            std::to_string(limits::kMaxRegionSpans) + ".");
  }

  // Every crossing of two edges becomes corners, and a few thousand edges can have millions: how
  // many, some pairs of edges tell before the work begins.
  static void CheckCrossings(const std::vector<Edge>& edges) {
    constexpr int kPairs = 50'000;
    // 999 edges form 498,501 pairs, so even if all crossed, at two corners each, they would add
    // fewer than a million corners.
    if (edges.size() < 1000) return;
    // The default seed makes the same edges pass or fail alike on every run.
    std::minstd_rand random;
    int crossings = 0;
    for (int i = 0; i < kPairs; ++i) {
      const auto& [a, b] = edges[random() % edges.size()];
      const auto& [c, d] = edges[random() % edges.size()];
      // Edges cross when each parts the ends of the other. An edge drawn with itself or with a
      // neighbour shares a corner, which gives a side of 0 and does not count.
      crossings += AreApart(a, b, c, d) && AreApart(c, d, a, b);
    }
    // With 10,000 edges there are 50 million pairs; 500 hits in 50,000 samples then stand for
    // 500,000 crossings, or 1,000,000 corners. Doubles keep the products from overflowing.
    const double pairs = static_cast<double>(edges.size()) * static_cast<double>(edges.size()) / 2;
    CheckSize(static_cast<size_t>(2 * pairs * crossings / kPairs));
  }

  // Whether two points lie on different sides of a line.
  static bool AreApart(Corner lineStart, Corner lineEnd, Corner a, Corner b) {
    const auto side = [&](Corner p) {
      // The sign of the cross product tells the side; a point on the line gives 0 and lies on
      // neither.
      return static_cast<double>(lineEnd.x - lineStart.x) * static_cast<double>(p.y - lineStart.y) -
             static_cast<double>(lineEnd.y - lineStart.y) * static_cast<double>(p.x - lineStart.x);
    };
    const double sideOfA = side(a), sideOfB = side(b);
    return (sideOfA < 0 && sideOfB > 0) || (sideOfA > 0 && sideOfB < 0);
  }
};

PolygonRegion::PolygonRegion() : PolygonRegion(kEverything) {}

PolygonRegion::PolygonRegion(const RectangleF& rectangle) : polygons_{ToPolygon(rectangle)} {}

// An empty list gives an empty region, unlike the default constructor, which gives everything.
PolygonRegion::PolygonRegion(std::span<const RectangleF> rectangles) {
  std::vector<Polygon> polygons;
  for (const RectangleF& rectangle : rectangles) polygons.push_back(ToPolygon(rectangle));
  Clipper::CheckSize(Clipper::CountCorners(polygons));
  polygons_ = Clipper::Execute(ClipperLib::ctUnion, ClipperLib::pftNonZero, polygons);
}

PolygonRegion::PolygonRegion(const VectorPath& path) {
  std::vector<Polygon> contours;
  for (const PathFigure& figure : path.figures) {
    Polygon& contour = contours.emplace_back();
    for (const PointF& point : FlattenFigure(figure, kTolerance)) {
      contour.push_back(ToCorner(point));
    }
  }
  Clipper::CheckSize(Clipper::CountCorners(contours));
  // The path's own rule counts only here. The union turns the contours into polygons for the
  // non-zero rule: of two nested squares under even-odd, the inner one comes back as a hole.
  const auto rule =
      path.fillMode == FillMode::kWinding ? ClipperLib::pftNonZero : ClipperLib::pftEvenOdd;
  polygons_ = Clipper::Execute(ClipperLib::ctUnion, rule, contours);
}

// The other region may be this one, since Execute only reads its operands.
void PolygonRegion::Intersect(const PolygonRegion& other) {
  polygons_ = Clipper::Execute(ClipperLib::ctIntersection, ClipperLib::pftNonZero, polygons_,
                               other.polygons_);
}

void PolygonRegion::Union(const PolygonRegion& other) {
  polygons_ =
      Clipper::Execute(ClipperLib::ctUnion, ClipperLib::pftNonZero, polygons_, other.polygons_);
}

void PolygonRegion::Xor(const PolygonRegion& other) {
  polygons_ =
      Clipper::Execute(ClipperLib::ctXor, ClipperLib::pftNonZero, polygons_, other.polygons_);
}

void PolygonRegion::Exclude(const PolygonRegion& other) {
  polygons_ = Clipper::Execute(ClipperLib::ctDifference, ClipperLib::pftNonZero, polygons_,
                               other.polygons_);
}

// The operands are swapped against Exclude: where this spans 0 to 10 and the other 5 to 20,
// Exclude leaves 0 to 5 and this leaves 10 to 20.
void PolygonRegion::Complement(const PolygonRegion& other) {
  polygons_ = Clipper::Execute(ClipperLib::ctDifference, ClipperLib::pftNonZero, other.polygons_,
                               polygons_);
}

void PolygonRegion::Combine(const PolygonRegion& other, CombineMode mode) {
  switch (mode) {
    case CombineMode::kIntersect:
      return Intersect(other);
    case CombineMode::kUnion:
      return Union(other);
    case CombineMode::kXor:
      return Xor(other);
    case CombineMode::kExclude:
      return Exclude(other);
    case CombineMode::kComplement:
      return Complement(other);
    case CombineMode::kReplace:
    default:  // of a metafile
      *this = other;
  }
}

void PolygonRegion::Transform(const AffineMatrix& matrix) {
  // Moving everything to the right by 100 would draw its left edge in, while the clamp held the
  // right one, and leave a bare strip.
  if (IsEverything()) return;
  for (Polygon& polygon : polygons_) {
    // Each call rounds to the grid again, so many small transforms add up their errors. A
    // mirroring matrix turns outlines and holes round alike, which the non-zero rule does not
    // mind.
    for (Corner& corner : polygon) corner = ToCorner(matrix.TransformPoint(ToPoint(corner)));
  }
}

// Judged from the corners rather than a flag, so the set operations have nothing to keep up to
// date. The cheap tests come before GetBounds, which copies all corners.
bool PolygonRegion::IsEverything() const {
  return polygons_.size() == 1 && polygons_[0].size() == 4 && GetBounds() == kEverything;
}

RectangleF PolygonRegion::GetBounds() const {
  std::vector<PointF> corners;
  for (const Polygon& polygon : polygons_) {
    for (const Corner& corner : polygon) corners.push_back(ToPoint(corner));
  }
  return GeometryMath::GetBounds(corners);
}

std::vector<std::vector<PointF>> PolygonRegion::GetPolygons() const {
  std::vector<std::vector<PointF>> result;
  for (const Polygon& polygon : polygons_) {
    std::vector<PointF>& points = result.emplace_back();
    for (const Corner& corner : polygon) points.push_back(ToPoint(corner));
    if (!points.empty()) points.push_back(points.front());
  }
  return result;
}

VectorPath PolygonRegion::ToPath() const {
  VectorPath path;
  path.fillMode = FillMode::kWinding;
  for (std::vector<PointF>& points : GetPolygons()) {
    path.figures.push_back({{PolylineSegment{std::move(points)}}, true});
  }
  return path;
}

// Always the same way round, so that none takes away from another.
PolygonRegion::Polygon PolygonRegion::ToPolygon(const RectangleF& rectangle) {
  // A negative width is put right here: x = 10 and width = -4 give left 6 and right 10. The braces
  // matter, as std::minmax of a list returns values, while the form with two arguments would
  // return references to temporaries.
  const auto [left, right] = std::minmax({rectangle.x, rectangle.Right()});
  const auto [top, bottom] = std::minmax({rectangle.y, rectangle.Bottom()});
  return {ToCorner({left, top}), ToCorner({right, top}), ToCorner({right, bottom}),
          ToCorner({left, bottom})};
}

PolygonRegion::Corner PolygonRegion::ToCorner(PointF point) {
  const auto convert = [](float value) -> int64_t {
    // std::clamp lets NaN through, and std::llround has no defined result for it.
    if (std::isnan(value)) return 0;
    // Clamping comes first so that infinities become finite: 1.5 turns into 15000, and infinity
    // into the corner at kFar.
    return std::llround(std::clamp(value, -kFar, kFar) * kUnitsPerPoint);
  };
  return {convert(point.x), convert(point.y)};
}

PointF PolygonRegion::ToPoint(Corner corner) {
  // A float holds every whole number only up to 2^24 = 16,777,216, so corners beyond about 1677
  // points may come back slightly rounded.
  return {static_cast<float>(corner.x) / kUnitsPerPoint,
          static_cast<float>(corner.y) / kUnitsPerPoint};
}

}  // namespace korvo::drawing
