/*
 * Checks path geometry from single arcs up to whole paths: arcs become Bézier curves, figures are
 * walked by a sink or flattened to points, and bounds are measured. Most expectations follow from
 * the geometry, such as the distance to a centre, so they hold however a curve is divided.
 */
#include "common/path.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <string>

namespace korvo {
namespace {

TEST(ArcSegment, MakesCurvesThatStayOnTheEllipse) {
  // A positive sweep beyond a full turn is held to the four curves of 360, while -720 keeps both
  // its turns and gives eight.
  const struct {
    double sweep;
    size_t curves;
  } cases[] = {{360, 4}, {90, 2}, {100, 3}, {720, 4}, {-720, 8}, {-30, 1}, {0, 0}};
  for (const auto& c : cases) {
    // The centre is (110, 70) and the radii are 100 and 50, the numbers used in the checks below.
    const ArcSegment arc{{10, 20, 200, 100}, 30, c.sweep};
    const auto curves = arc.ToBeziers();
    EXPECT_EQ(curves.size(), c.curves) << c.sweep;
    for (const auto& [points] : curves) {
      for (const double t : {0.0, 0.3, 0.5, 1.0}) {
        const PointF p =
            GeometryMath::CubicBezierPoint(points[0], points[1], points[2], points[3], t);
        // Dividing by the radii maps the ellipse to a unit circle, so the length must be 1; the
        // curves may stray by 1.4 percent.
        EXPECT_NEAR(std::hypot((p.x - 110) / 100, (p.y - 70) / 50), 1, 0.014) << c.sweep;
      }
    }
    // A sweep of zero gives no curves, and back() must not be called on an empty vector.
    if (curves.empty()) continue;
    // The end lies in the direction asked for, as seen from the centre.
    const PointF end = curves.back().points[3];
    const double angle = std::atan2(end.y - 70, end.x - 110) * 180 / M_PI;
    // The remainder drops whole turns, so an end that is 360 degrees off still counts as the same
    // direction.
    EXPECT_NEAR(std::remainder(angle - 30 - c.sweep, 360), 0, 1e-3) << c.sweep;
  }
  // An ellipse without width gives one curve, where the same sweep gave two above.
  EXPECT_EQ((ArcSegment{{1, 2, 0, 5}, 0, 90}).ToBeziers().size(), 1u);
  const double infinity = std::numeric_limits<double>::infinity();
  EXPECT_EQ((ArcSegment{{1, 2, 3, 5}, 0, infinity}).ToBeziers().size(), 4u);
}

TEST(ArcFromPoints, TurnsTheWayAsked) {
  const RectangleF ellipse{0, 0, 10, 10};
  const PointF right{10, 5}, bottom{5, 10};
  using enum ArcDirection;
  // The y axis points down, so going clockwise from the right to the bottom is a quarter turn and
  // the way back is 270.
  EXPECT_NEAR(ArcFromPoints(kClockwise, ellipse, right, bottom).sweepAngle, 90, 1e-5);
  EXPECT_NEAR(ArcFromPoints(kClockwise, ellipse, bottom, right).sweepAngle, 270, 1e-5);
  EXPECT_NEAR(ArcFromPoints(kCounterClockwise, ellipse, right, bottom).sweepAngle, -270, 1e-5);
  EXPECT_NEAR(ArcFromPoints(kShortest, ellipse, bottom, right).sweepAngle, -90, 1e-5);
  // Equal points mean a full turn, and it is positive even when counterclockwise is asked for.
  EXPECT_EQ(ArcFromPoints(kCounterClockwise, ellipse, right, right).sweepAngle, 360);
}

// Writes down what it is sent and stops figures at their first curve.
class Recorder : public PathSink {
 public:
  std::string calls;
  bool BeginFigure(const PathFigure& figure) override {
    calls += '(';
    // False refuses a figure with exactly one segment: neither its segments nor its end are sent.
    return figure.segments.size() != 1;
  }
  bool EndFigure(const PathFigure&) override {
    calls += ')';
    return true;
  }
  bool VisitPolyline(const PolylineSegment&) override {
    calls += 'l';
    return true;
  }
  bool VisitBezier(const CubicBezierSegment&) override {
    calls += 'c';
    // False abandons the rest of the figure, including the call to EndFigure.
    return false;
  }
};

TEST(VectorPath, IsWalkedFigureByFigure) {
  VectorPath path;
  PathFigure& lines = path.figures.emplace_back();
  lines.AddLine({0, 0}, {1, 1});
  lines.AddLine({1, 1}, {2, 2});
  // Seven points are two curves: a start, then three points for each.
  const std::vector<PointF> points(7);
  path.figures.push_back(PathFigure::FromBeziers(points));
  path.figures.push_back(PathFigure::FromRectangle({0, 0, 1, 1}));
  Recorder recorder;
  path.SendTo(recorder);
  // The lines are walked in full, the second figure stops after the first of its curves, and the
  // rectangle is refused at its start.
  EXPECT_EQ(recorder.calls, "(ll)(c(");
}

TEST(FlattenFigure, KeepsNearTheCurve) {
  PathFigure circle;
  circle.AddArc({{-100, -100, 200, 200}, 0, 360});
  const std::vector<PointF> points = FlattenFigure(circle, 0.1f);
  EXPECT_LT(points.size(), 200u);
  for (size_t i = 1; i < points.size(); ++i) {
    const PointF a = points[i - 1], b = points[i];
    // Half the sum of two neighbours is the middle of their chord, where it lies farthest inside
    // the circle of radius 100.
    EXPECT_NEAR(std::hypot(a.x + b.x, a.y + b.y) / 2, 100, 0.3);
  }
}

TEST(PathBoundsVisitor, MeasuresCurvesTightlyAndPensWide) {
  const VectorPath line = VectorPath::FromLine({0, 0}, {10, 0});
  // With true the pen widens the line to its sides only; with false it also reaches 2 beyond both
  // ends.
  EXPECT_EQ(PathBoundsVisitor::Measure(line, true, 2), (RectangleF{0, -2, 10, 4}));
  EXPECT_EQ(PathBoundsVisitor::Measure(line, false, 2), (RectangleF{-2, -2, 14, 4}));
  EXPECT_EQ(PathBoundsVisitor::Measure({}), RectangleF());

  const PointF hill[] = {{0, 0}, {0, 8}, {10, 8}, {10, 0}};
  VectorPath curve{{PathFigure::FromBeziers(hill)}};
  // The control points reach y = 8, but the curve peaks halfway at 3/4 of that, which is 6.
  EXPECT_EQ(PathBoundsVisitor::Measure(curve), (RectangleF{0, 0, 10, 6}));
  curve.Transform({1, 0, 0, 2, 5, 0});
  EXPECT_EQ(PathBoundsVisitor::Measure(curve), (RectangleF{5, 0, 10, 12}));
}

}  // namespace
}  // namespace korvo
