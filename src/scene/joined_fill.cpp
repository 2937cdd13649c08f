/*
 * Gathers opaque figures into one path as long as they have the same colour, their bounds touch
 * and they go round once the same way. After false the caller has to Take and fill what waits; the
 * refused shape is not stored, so it must be added again or drawn by itself.
 */
#include "scene/joined_fill.h"

#include <cmath>
#include <numbers>

namespace korvo::scene {
namespace {

constexpr size_t kMostPieces = 1000;  // far from what raster/path_density.h refuses

// How often a figure goes round, and which way: once in either direction unless it crosses itself.
double CountTurns(const PathFigure& figure) {
  std::vector<PointF> points;
  for (const PathSegment& segment : figure.segments) {
    for (const PointF& point : GetPoints(segment)) {
      // Equal neighbours would give an edge of no length, whose angle is 0, and a turn would be
      // lost.
      if (points.empty() || point != points.back()) points.push_back(point);
    }
  }
  while (points.size() > 1 && points.front() == points.back()) points.pop_back();
  double angle = 0;
  for (size_t i = 0; i < points.size(); ++i) {
    const PointF a = points[i], b = points[(i + 1) % points.size()],
                 c = points[(i + 2) % points.size()];
    const double x1 = b.x - a.x, y1 = b.y - a.y, x2 = c.x - b.x, y2 = c.y - b.y;
    // The signed angle from one edge to the next: a square has four of 90 degrees, which make 1 or
    // -1 turn, and an eight comes to 0.
    angle += std::atan2(x1 * y2 - y1 * x2, x1 * x2 + y1 * y2);
  }
  return std::round(angle / (2 * std::numbers::pi));
}

}  // namespace

bool JoinedFill::Add(const ShapeNode& shape) {
  const auto* solid = shape.brush ? std::get_if<drawing::SolidBrushData>(&*shape.brush) : nullptr;
  if (!solid || solid->color.Alpha() != 255 || shape.pen || shape.path.figures.size() != 1) {
    return false;
  }
  const PathFigure& figure = shape.path.figures[0];
  const RectangleF bounds = PathBoundsVisitor::Measure(shape.path);
  const double turns = CountTurns(figure);
  if (!waiting_) {
    waiting_ = {shape.path, shape.brush};
    color_ = solid->color;
    bounds_ = bounds;
    turns_ = turns;
    return true;
  }
  const bool isApart = bounds.x > bounds_.Right() || bounds.Right() < bounds_.x ||
                       bounds.y > bounds_.Bottom() || bounds.Bottom() < bounds_.y;
  // The first shape may turn as it likes, but if it has 2 turns, nothing can join it.
  if (solid->color != color_ || isApart || std::abs(turns) != 1 || turns != turns_ ||
      waiting_->path.figures.size() >= kMostPieces) {
    return false;
  }
  waiting_->path.figures.push_back(figure);
  // Pieces that go round the same way add up where they overlap, 1 + 1 = 2, and stay filled.
  // Opposite ones would cancel to 0 and leave a hole.
  waiting_->path.fillMode = FillMode::kWinding;
  bounds_ = Union(bounds_, bounds);
  return true;
}

}  // namespace korvo::scene
