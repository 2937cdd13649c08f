/*
 * Builds figures out of polylines and cubic curves, transforms them in place, and walks them to
 * measure or flatten them. Arcs enter a figure only as the curves that ToBeziers makes, so later
 * steps deal with two kinds of segment. SendTo goes through the figures, Accept picks the sink's
 * call for each segment, and the sink's answer decides whether that figure goes on.
 * PathBoundsVisitor is such a sink and gathers its result in bounds_. The line that closes a
 * figure is never stored, so code that needs it has to derive it from isClosed, as EndFigure does.
 */
#include "common/path.h"

#include <cmath>
#include <limits>
#include <numbers>

#include "common/numbers.h"

namespace korvo {

namespace {

constexpr double kRadian = std::numbers::pi / 180;

}  // namespace

// The cubic traces the same curve as the quadratic: each inner point lies two thirds of the way
// from an end to the control point. With x values 0, 3 and 6 the inner ones are 2 and 4.
CubicBezierSegment CubicBezierSegment::FromQuadratic(PointF start, PointF control, PointF end) {
  return {{start,
           {(start.x + 2 * control.x) / 3, (start.y + 2 * control.y) / 3},
           {(end.x + 2 * control.x) / 3, (end.y + 2 * control.y) / 3},
           end}};
}

// The span looks into the segment itself, so writing through it changes the segment. It must not
// outlive a resize of the polyline's vector or the assignment of another segment.
std::span<PointF> GetPoints(PathSegment& segment) {
  return std::visit([](auto& s) { return std::span<PointF>(s.points); }, segment);
}

std::span<const PointF> GetPoints(const PathSegment& segment) {
  return std::visit([](const auto& s) { return std::span<const PointF>(s.points); }, segment);
}

PointF GetStartPoint(const PathSegment& segment) {
  const auto points = GetPoints(segment);
  return points.empty() ? PointF() : points.front();
}

PointF GetEndPoint(const PathSegment& segment) {
  const auto points = GetPoints(segment);
  return points.empty() ? PointF() : points.back();
}

void SetStartPoint(PathSegment& segment, PointF point) {
  if (const auto points = GetPoints(segment); !points.empty()) points.front() = point;
}

void SetEndPoint(PathSegment& segment, PointF point) {
  if (const auto points = GetPoints(segment); !points.empty()) points.back() = point;
}

bool Accept(const PathSegment& segment, PathSink& sink) {
  if (const auto* line = std::get_if<PolylineSegment>(&segment)) return sink.VisitPolyline(*line);
  return sink.VisitBezier(std::get<CubicBezierSegment>(segment));
}

// Dividing by the radii undoes the stretching of the circle. With radii 2 and 1, a direction of 45
// degrees gives about 63.4, and the point there, (0.89, 0.89), does lie at 45 degrees from the
// centre. The result jumps by a whole turn at 180 degrees.
double ArcSegment::ParametricAngle(double angle) const {
  const SizeF radii = Radii();
  return std::atan2(std::sin(angle) / radii.height, std::cos(angle) / radii.width);
}

PointF ArcSegment::PointAt(double angle) const {
  const double eta = ParametricAngle(angle);
  return {static_cast<float>(Center().x + Radii().width * std::cos(eta)),
          static_cast<float>(Center().y + Radii().height * std::sin(eta))};
}

std::vector<CubicBezierSegment> ArcSegment::ToBeziers() const {
  // A flat ellipse leaves here, before ParametricAngle would divide by a zero radius. Its angles
  // play no part in the result.
  if (ellipse.width == 0 || ellipse.height == 0) {
    const PointF start = ellipse.Location(), end = {ellipse.Right(), ellipse.Bottom()};
    return {{{start, start, end, end}}};
  }
  // Pieces are short because one cubic only approximates an arc. A sweep of 100 degrees gives 45,
  // 45 and 10; one of 400 stops after four pieces of 90. A sweep of 0 gives no curves.
  const double step = sweepAngle >= 360 ? 90 : 45;
  const int whole = std::min(ToInt(std::abs(sweepAngle) / step), ToInt(360 / step));
  const int count = std::min(whole + (std::fmod(sweepAngle, step) != 0), ToInt(360 / step));

  std::vector<CubicBezierSegment> curves;
  double angle = startAngle;
  for (int i = 0; i < count; ++i) {
    const double left = std::abs(startAngle + sweepAngle - angle);
    // The last piece takes just what is left, and copysign keeps the direction of a negative
    // sweep.
    const double piece = std::copysign(std::min(step, left), sweepAngle);
    curves.push_back(Piece(angle, piece));
    angle += piece;
  }
  return curves;
}

CubicBezierSegment ArcSegment::Piece(double start, double sweep) const {
  const double a1 = start * kRadian, a2 = a1 + sweep * kRadian;
  const double eta1 = ParametricAngle(a1), eta2 = ParametricAngle(a2);
  // The two parameters may differ by an extra whole turn where the piece crosses 180 degrees. That
  // does no harm: the tangent of half the difference and its sine stay the same. The sine also
  // makes k negative for a negative sweep, which turns both control arms round. A quarter circle
  // gets a k of about 0.549.
  const double tangent = std::tan((eta2 - eta1) / 2);
  const double k = (std::sqrt(3 * tangent * tangent + 4) - 1) * std::sin(eta2 - eta1) / 3;
  const PointF p1 = PointAt(a1), p2 = PointAt(a2);
  const double rx = k * Radii().width, ry = k * Radii().height;
  return {{p1,
           {static_cast<float>(p1.x - rx * std::sin(eta1)),
            static_cast<float>(p1.y + ry * std::cos(eta1))},
           {static_cast<float>(p2.x + rx * std::sin(eta2)),
            static_cast<float>(p2.y - ry * std::cos(eta2))},
           p2}};
}

ArcSegment ArcFromPoints(ArcDirection direction, const RectangleF& ellipse, PointF start,
                         PointF end) {
  constexpr double kTurn = 2 * std::numbers::pi;
  ArcSegment arc{ellipse};
  const double x = arc.Center().x, y = arc.Center().y;
  double from = std::atan2(start.y - y, start.x - x);
  double to = std::atan2(end.y - y, end.x - x);
  // Both angles come from atan2 and lie within half a turn of 0, so one added turn is enough to
  // give the sweep its sign. From 0 to -90 degrees, clockwise makes the end 270 and sweeps 270,
  // while the other direction sweeps -90.
  if (direction == ArcDirection::kClockwise && from > to) to += kTurn;
  if (direction == ArcDirection::kCounterClockwise && from < to) from += kTurn;
  double sweep = to - from;
  if (direction == ArcDirection::kShortest) {
    // Going from 180 to -90 degrees gives -270 at first, which becomes 90.
    if (sweep > std::numbers::pi) sweep -= kTurn;
    if (sweep < -std::numbers::pi) sweep += kTurn;
  }
  arc.startAngle = from / kRadian;
  arc.sweepAngle = sweep == 0 ? 360 : sweep / kRadian;
  return arc;
}

PathFigure PathFigure::FromRectangle(const RectangleF& rectangle) {
  PathFigure figure;
  figure.isClosed = true;
  figure.AddRectangle(rectangle);
  return figure;
}

PathFigure PathFigure::FromBeziers(std::span<const PointF> points) {
  PathFigure figure;
  figure.AddBeziers(points);
  return figure;
}

void PathFigure::AddLine(PointF a, PointF b) { segments.push_back(PolylineSegment{{a, b}}); }

// The corners run clockwise from the upper left. The fourth side exists only if the figure is
// closed, which the caller has to set.
void PathFigure::AddRectangle(const RectangleF& r) {
  segments.push_back(
      PolylineSegment{{{r.x, r.y}, {r.Right(), r.y}, {r.Right(), r.Bottom()}, {r.x, r.Bottom()}}});
}

void PathFigure::AddBeziers(std::span<const PointF> points) {
  // Neighbouring curves share a point, hence the step of 3: seven points make two curves, six make
  // one. Adding to i, instead of subtracting from the size, keeps an empty span from wrapping
  // round.
  for (size_t i = 0; i + 3 < points.size(); i += 3) {
    segments.push_back(
        CubicBezierSegment{{points[i], points[i + 1], points[i + 2], points[i + 3]}});
  }
}

void PathFigure::AddArc(const ArcSegment& arc) {
  for (const CubicBezierSegment& curve : arc.ToBeziers()) segments.push_back(curve);
}

PointF PathFigure::GetPoint(bool atStart) const {
  if (segments.empty()) return {};
  return atStart ? GetStartPoint(segments.front()) : GetEndPoint(segments.back());
}

void PathFigure::Transform(const AffineMatrix& matrix) {
  // Moving the control points is enough for curves too, since an affine map of a Bézier curve is
  // the curve of the mapped points.
  for (PathSegment& segment : segments) matrix.TransformPoints(GetPoints(segment));
}

void PathFigure::SendTo(PathSink& sink) const {
  if (!sink.BeginFigure(*this)) return;
  for (const PathSegment& segment : segments) {
    if (!Accept(segment, sink)) return;
  }
  sink.EndFigure(*this);
}

VectorPath VectorPath::FromLine(PointF a, PointF b) {
  VectorPath path;
  path.figures.emplace_back().AddLine(a, b);
  return path;
}

VectorPath VectorPath::FromRectangle(const RectangleF& rectangle) {
  return {{PathFigure::FromRectangle(rectangle)}};
}

void VectorPath::Transform(const AffineMatrix& matrix) {
  if (matrix.IsIdentity()) return;
  for (PathFigure& figure : figures) figure.Transform(matrix);
}

void VectorPath::SendTo(PathSink& sink) const {
  for (const PathFigure& figure : figures) figure.SendTo(sink);
}

std::vector<PointF> FlattenFigure(const PathFigure& figure, float tolerance) {
  constexpr int kMaxChords = 1000;
  std::vector<PointF> points;
  for (const PathSegment& segment : figure.segments) {
    const std::span<const PointF> p = GetPoints(segment);
    if (std::holds_alternative<PolylineSegment>(segment)) {
      points.insert(points.end(), p.begin(), p.end());
      continue;
    }
    // The second differences bound how far a curve bends away from its chords.
    const auto bend = [](PointF a, PointF b, PointF c) {
      return std::hypot(a.x - 2 * b.x + c.x, a.y - 2 * b.y + c.y);
    };
    // With n chords the error is at most 0.75 * most / n^2. A bend of 12 and a tolerance of 0.25
    // thus need the root of 36, or 6 chords.
    const double most = std::max(bend(p[0], p[1], p[2]), bend(p[1], p[2], p[3]));
    // ToInt makes extreme quotients usable: a tolerance of 0 gives infinity and ends at the upper
    // limit, while 0 / 0 gives NaN and ends at one chord.
    const int chords =
        std::clamp(ToInt(std::ceil(std::sqrt(0.75 * most / tolerance))), 1, kMaxChords);
    // Each curve adds its own start, so a point where two segments meet appears twice in the
    // result.
    points.push_back(p[0]);
    for (int i = 1; i <= chords; ++i) {
      points.push_back(
          GeometryMath::CubicBezierPoint(p[0], p[1], p[2], p[3], static_cast<double>(i) / chords));
    }
  }
  return points;
}

RectangleF BezierBounds(const CubicBezierSegment& segment) {
  const auto& p = segment.points;
  // Two ends and at most two extremes on each axis fill the six places.
  PointF candidates[6] = {p[0], p[3]};
  size_t count = 2;
  // The extremes of one axis lie where the derivative a*t^2 + b*t + c is 0.
  const auto addExtremes = [&](double v0, double v1, double v2, double v3) {
    const double a = 3 * (v3 - 3 * v2 + 3 * v1 - v0);
    const double b = 6 * (v2 - 2 * v1 + v0);
    const double c = 3 * (v1 - v0);
    double roots[2];
    int found = 0;
    // Without a square term the derivative is a straight line with one root. Values 0, 1, 1, 0
    // give b = -6 and c = 3, so the extreme is at t = 0.5 with the value 0.75. If b is 0 as well,
    // the ends suffice.
    if (a == 0) {
      if (b != 0) roots[found++] = -c / b;
    } else if (const double d = b * b - 4 * a * c; d >= 0) {
      roots[found++] = (std::sqrt(d) - b) / (2 * a);
      roots[found++] = (-std::sqrt(d) - b) / (2 * a);
    }
    for (int i = 0; i < found; ++i) {
      // Roots outside 0 to 1 belong to the curve's continuation and would make the bounds too
      // large.
      if (roots[i] < 0 || roots[i] > 1) continue;
      candidates[count++] = GeometryMath::CubicBezierPoint(p[0], p[1], p[2], p[3], roots[i]);
    }
  };
  addExtremes(p[0].x, p[1].x, p[2].x, p[3].x);
  addExtremes(p[0].y, p[1].y, p[2].y, p[3].y);
  return GeometryMath::GetBounds({candidates, count});
}

RectangleF PathBoundsVisitor::Measure(const VectorPath& path, bool acrossOnly, float penWidth) {
  PathBoundsVisitor visitor(acrossOnly, penWidth);
  path.SendTo(visitor);
  return visitor.bounds_;
}

// Without BeginFigure and EndFigure, no closing line is counted.
RectangleF PathBoundsVisitor::MeasureSegment(const PathSegment& segment) {
  PathBoundsVisitor visitor(false, 0);
  Accept(segment, visitor);
  return visitor.bounds_;
}

bool PathBoundsVisitor::BeginFigure(const PathFigure&) { return true; }

bool PathBoundsVisitor::EndFigure(const PathFigure& figure) {
  if (!figure.isClosed || figure.segments.empty()) return true;
  // Both points are measured already, but the closing line is widened by its own direction. After
  // a horizontal and a vertical line it may be a diagonal, which the pen widens on all sides even
  // with acrossOnly_.
  const PointF closing[] = {figure.GetPoint(false), figure.GetPoint(true)};
  Include(GeometryMath::GetBounds(closing));
  return true;
}

bool PathBoundsVisitor::VisitPolyline(const PolylineSegment& segment) {
  Include(GeometryMath::GetBounds(segment.points));
  return true;
}

bool PathBoundsVisitor::VisitBezier(const CubicBezierSegment& segment) {
  Include(BezierBounds(segment));
  return true;
}

// The full penWidth_ goes on each side, so a size grows by twice that. With acrossOnly_ and a pen
// of 1, a horizontal line at y = 5 reaches from 4 to 6 and keeps its length.
RectangleF PathBoundsVisitor::Widen(RectangleF r) const {
  const float across = acrossOnly_ && r.height == 0 ? 0 : penWidth_;
  const float down = acrossOnly_ && r.width == 0 ? 0 : penWidth_;
  return {r.x - across, r.y - down, r.width + 2 * across, r.height + 2 * down};
}

void PathBoundsVisitor::Include(const RectangleF& r) {
  const RectangleF widened = Widen(r);
  // An all-zero rectangle means that nothing was measured. It is skipped here, and the first other
  // one replaces bounds_ rather than being joined with the origin.
  if (widened == RectangleF()) return;
  bounds_ = bounds_ == RectangleF() ? widened : Union(bounds_, widened);
}

}  // namespace korvo
