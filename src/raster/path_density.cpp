/*
 * Estimates from its points how much work a path will be to draw. PathDensity::Of turns each line
 * into the rows of pixels it spans and adds these up into two totals, which the checks hold
 * against fixed limits. SplitLines works apart from them and cuts long figures into shorter parts.
 */
#include "raster/path_density.h"

#include <algorithm>
#include <string>

#include "common/errors.h"

namespace korvo::raster {
namespace {

constexpr size_t kFewPoints = 1000;  // are drawn at once, however they lie

size_t CountPoints(const VectorPath& path) {
  size_t count = 0;
  for (const PathFigure& figure : path.figures) {
    for (const PathSegment& segment : figure.segments) count += GetPoints(segment).size();
  }
  return count;
}

// The points of a figure, a curve by its control points, back to the start where it is closed.
std::vector<PointF> CornersOf(const PathFigure& figure) {
  std::vector<PointF> corners;
  for (const PathSegment& segment : figure.segments) {
    const auto points = GetPoints(segment);
    // A curve crosses a row's edge no more often than the lines between its control points, so
    // these do not underrate it.
    corners.insert(corners.end(), points.begin(), points.end());
  }
  if (figure.isClosed && !corners.empty()) corners.push_back(corners.front());
  return corners;
}

void Check(int64_t count, int64_t limit, const char* what) {
  if (count <= limit) return;
  throw InvalidOperationException("A shape with " + std::to_string(count) + " " + what +
                                  " is above the limit of " + std::to_string(limit) + ".");
}

}  // namespace

PathDensity PathDensity::Of(const VectorPath& path, const AffineMatrix& toPixels, int rows) {
  PathDensity density;
  if (CountPoints(path) < kFewPoints) return density;

  std::vector<int64_t> begun(static_cast<size_t>(rows) + 1);  // lines, less those that ended
  const auto rowOf = [&](PointF corner) {
    const float y = toPixels.TransformPoint(corner).y;
    // Points above the picture, and NaN, land in row 0; those below land in `rows`, which the sum
    // leaves out.
    return y > 0 ? static_cast<size_t>(std::min(y, static_cast<float>(rows))) : size_t{0};
  };
  for (const PathFigure& figure : path.figures) {
    const std::vector<PointF> corners = CornersOf(figure);
    for (size_t i = 1; i < corners.size(); ++i) {
      // The braces matter: minmax of two arguments would return references to temporaries.
      const auto [top, bottom] = std::minmax({rowOf(corners[i - 1]), rowOf(corners[i])});
      ++begun[top];
      // On 10 rows, a line from y 2.5 to 4.1 adds 1 at row 2 and takes it off at row 5, so rows 2,
      // 3 and 4 count it.
      --begun[std::min(bottom + 1, begun.size() - 1)];
    }
  }
  int64_t crossing = 0;
  for (int row = 0; row < rows; ++row) {
    crossing += begun[static_cast<size_t>(row)];
    density.crossings += crossing;
    density.mostInRow = std::max(density.mostInRow, crossing);
  }
  return density;
}

void PathDensity::CheckFill() const {
  CheckStroke();
  Check(mostInRow, 15'000, "lines across one row of pixels");
}

void PathDensity::CheckStroke() const { Check(crossings, 50'000'000, "lines across rows"); }

std::vector<VectorPath> SplitLines(const VectorPath& path) {
  constexpr size_t kMostPoints = 250;
  std::vector<VectorPath> parts;
  for (const PathFigure& figure : path.figures) {
    PathFigure part;
    size_t count = 0;
    const auto add = [&](PathSegment segment) {
      // Read first, since the segment is moved from below.
      const PointF end = GetEndPoint(segment);
      count += GetPoints(segment).size();
      part.segments.push_back(std::move(segment));
      if (count < kMostPoints) return;
      parts.push_back({{std::move(part)}});
      // Starts the next part where this one ended, so that no line between them is lost.
      part = {{PolylineSegment{{end}}}};
      count = 0;
    };
    for (const PathSegment& segment : figure.segments) {
      const auto points = GetPoints(segment);
      if (std::holds_alternative<CubicBezierSegment>(segment)) {
        add(segment);
        continue;
      }
      // 600 points of an open polyline give parts of 250, 251 and 101 points.
      for (size_t i = 0; i < points.size(); i += kMostPoints) {
        const auto some = points.subspan(i, std::min(kMostPoints, points.size() - i));
        add(PolylineSegment{{some.begin(), some.end()}});
      }
    }
    if (figure.isClosed) add(PolylineSegment{{figure.GetPoint(true)}});
    parts.push_back({{std::move(part)}});
  }
  return parts;
}

}  // namespace korvo::raster
