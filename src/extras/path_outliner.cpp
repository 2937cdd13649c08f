/*
 * Rebuilds a path figure by figure as cubic curves: the path sends its parts to a sink, which
 * copies curves and replaces straight edges. Between calls the sink remembers the figure's first
 * point and the last one reached, from which it draws the next edge and the closing one.
 */
#include "extras/path_outliner.h"

namespace korvo::scene {
namespace {

class Outliner : public PathSink {
 public:
  VectorPath result;

  bool BeginFigure(const PathFigure& figure) override {
    result.figures.push_back({{}, figure.isClosed});
    started_ = false;
    return true;
  }
  bool EndFigure(const PathFigure& figure) override {
    // A closed figure without points gets no edge, since first_ would not hold a point of this
    // figure.
    if (figure.isClosed && started_) AddEdge(first_);
    return true;
  }
  bool VisitPolyline(const PolylineSegment& segment) override {
    for (size_t i = 0; i < segment.points.size(); ++i) {
      // The first point only sets the position, so no edge joins it to the segment before.
      if (i == 0) {
        Start(segment.points[0]);
      } else {
        AddEdge(segment.points[i]);
      }
    }
    return true;
  }
  bool VisitBezier(const CubicBezierSegment& segment) override {
    Start(segment.points[0]);
    result.figures.back().segments.push_back(segment);
    last_ = segment.points[3];
    return true;
  }

 private:
  void Start(PointF point) {
    if (!started_) first_ = point;
    started_ = true;
    last_ = point;
  }
  void AddEdge(PointF to) {
    // Both control points at the middle keep the curve straight.
    const PointF middle{(last_.x + to.x) / 2, (last_.y + to.y) / 2};
    result.figures.back().segments.push_back(CubicBezierSegment{{last_, middle, middle, to}});
    last_ = to;
  }

  bool started_ = false;
  PointF first_, last_;
};

}  // namespace

ShapeNode PathOutliner::Outline(const ShapeNode& shape) {
  return ShapeNode(OutlinePath(shape.path), shape.pen, shape.brush);
}

VectorPath PathOutliner::OutlinePath(const VectorPath& path) {
  Outliner outliner;
  path.SendTo(outliner);
  return std::move(outliner.result);
}

}  // namespace korvo::scene
