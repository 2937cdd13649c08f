#pragma once

#include <span>
#include <variant>
#include <vector>

#include "common/geometry.h"
#include "common/matrix.h"

namespace korvo {

// A shape is a VectorPath of PathFigures, each a row of segments of two kinds: straight polylines
// and cubic Bézier curves. Whoever needs the geometry walks it with a PathSink. All of it are
// plain values; a copy is a deep copy.

// Straight lines from point to point. Where it begins a figure, its first point is the start.
struct PolylineSegment {
  std::vector<PointF> points;
};

struct CubicBezierSegment {
  PointF points[4];  // start, two control points, end

  static CubicBezierSegment FromQuadratic(PointF start, PointF control, PointF end);
};

using PathSegment = std::variant<PolylineSegment, CubicBezierSegment>;

std::span<PointF> GetPoints(PathSegment& segment);
std::span<const PointF> GetPoints(const PathSegment& segment);

// (0, 0) for a polyline without points; setting does nothing there.
PointF GetStartPoint(const PathSegment& segment);
PointF GetEndPoint(const PathSegment& segment);
void SetStartPoint(PathSegment& segment, PointF point);
void SetEndPoint(PathSegment& segment, PointF point);

struct PathFigure;

class PathSink {
 public:
  virtual ~PathSink() = default;

  // False skips the figure.
  virtual bool BeginFigure(const PathFigure& figure) = 0;
  // Not called for a figure that was stopped.
  virtual bool EndFigure(const PathFigure& figure) = 0;
  // False stops the figure; the next one still follows.
  virtual bool VisitPolyline(const PolylineSegment& segment) = 0;
  virtual bool VisitBezier(const CubicBezierSegment& segment) = 0;
};

// Hands a segment to the sink's operation for its kind.
bool Accept(const PathSegment& segment, PathSink& sink);

// An elliptical arc. It never stays in a path, which takes its curves.
struct ArcSegment {
  RectangleF ellipse;  // the bounds of the whole ellipse
  // Degrees from the +x axis towards +y, as seen from the centre.
  double startAngle = 0, sweepAngle = 0;

  SizeF Radii() const { return {ellipse.width / 2, ellipse.height / 2}; }
  PointF Center() const { return {ellipse.x + ellipse.width / 2, ellipse.y + ellipse.height / 2}; }
  // The ellipse's parameter for a direction from the centre, both in radians.
  double ParametricAngle(double angle) const;
  PointF PointAt(double angle) const;

  // Up to eight curves, at most one whole turn. An ellipse without width or height gives its
  // diagonal.
  std::vector<CubicBezierSegment> ToBeziers() const;

 private:
  CubicBezierSegment Piece(double start, double sweep) const;
};

enum class ArcDirection { kClockwise = 0, kCounterClockwise = 1, kShortest = 2 };

// The arc of the ellipse from the direction of one point to that of the other; a whole turn where
// they are the same.
ArcSegment ArcFromPoints(ArcDirection direction, const RectangleF& ellipse, PointF start,
                         PointF end);

struct PathFigure {
  std::vector<PathSegment> segments;
  // Whoever draws a closed figure leads it back to its start; no segment is stored for that.
  bool isClosed = false;

  static PathFigure FromRectangle(const RectangleF& rectangle);
  static PathFigure FromBeziers(std::span<const PointF> points);

  void AddLine(PointF a, PointF b);
  void AddRectangle(const RectangleF& rectangle);
  // 1 + 3k points make k curves; the points left over are ignored.
  void AddBeziers(std::span<const PointF> points);
  void AddArc(const ArcSegment& arc);

  // The start of the first segment or the end of the last one; (0, 0) without segments.
  PointF GetPoint(bool atStart) const;
  void Transform(const AffineMatrix& matrix);
  void SendTo(PathSink& sink) const;
};

enum class FillMode { kAlternate = 0, kWinding = 1 };

struct VectorPath {
  std::vector<PathFigure> figures;
  FillMode fillMode = FillMode::kAlternate;

  static VectorPath FromLine(PointF a, PointF b);
  static VectorPath FromRectangle(const RectangleF& rectangle);

  void Transform(const AffineMatrix& matrix);
  void SendTo(PathSink& sink) const;
};

// The points of a figure whose curves became chords, at most `tolerance` away from them.
std::vector<PointF> FlattenFigure(const PathFigure& figure, float tolerance);

// The tight bounds of one curve.
RectangleF BezierBounds(const CubicBezierSegment& segment);

// Measures what it is sent, widened by a pen on every side.
class PathBoundsVisitor : public PathSink {
 public:
  // With acrossOnly, a pen widens horizontal lines only up and down, vertical ones only sideways.
  static RectangleF Measure(const VectorPath& path, bool acrossOnly = false, float penWidth = 0);
  static RectangleF MeasureSegment(const PathSegment& segment);

  bool BeginFigure(const PathFigure& figure) override;
  bool EndFigure(const PathFigure& figure) override;
  bool VisitPolyline(const PolylineSegment& segment) override;
  bool VisitBezier(const CubicBezierSegment& segment) override;

 private:
  PathBoundsVisitor(bool acrossOnly, float penWidth)
      : acrossOnly_(acrossOnly), penWidth_(penWidth) {}
  RectangleF Widen(RectangleF r) const;
  void Include(const RectangleF& r);

  bool acrossOnly_;
  float penWidth_;
  RectangleF bounds_;
};

}  // namespace korvo
