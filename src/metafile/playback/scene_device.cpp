#include "metafile/playback/scene_device.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "metafile/playback/shape_path_factory.h"
#include "scene/budget.h"

namespace korvo::metafile {
namespace {

bool HasArea(const RectangleF& r) { return r.width != 0 && r.height != 0; }

}  // namespace

void SceneDevice::Emit(VectorPath path, scene::SharedPen pen, scene::SharedBrush brush) {
  if (!pen && !brush) return;
  path.fillMode = PolyFillModes::ToFillMode(State().polyFillMode);
  AddNode(std::make_shared<scene::ShapeNode>(std::move(path), std::move(pen), std::move(brush)));
}

void SceneDevice::DrawLines(VectorPath path) {
  if (State().pathBracket.IsOpen()) return State().pathBracket.AddPath(std::move(path));
  Emit(std::move(path), State().GetPen(), nullptr);
}

void SceneDevice::DrawShape(VectorPath path) {
  if (State().pathBracket.IsOpen()) return State().pathBracket.AddPath(std::move(path));
  Emit(std::move(path), State().GetPen(), State().GetBrush());
}

void SceneDevice::DrawArc(const RectangleF& box, PointF start, PointF end) {
  if (!HasArea(box)) return;
  DrawLines(
      ShapePathFactory::ArcFromPoints(State().GetArcDirectionCode(), Normalized(box), start, end));
}

void SceneDevice::ArcTo(const RectangleF& box, PointF start, PointF end) {
  if (!HasArea(box)) return;
  VectorPath path =
      ShapePathFactory::ArcFromPoints(State().GetArcDirectionCode(), Normalized(box), start, end);
  PathFigure& figure = path.figures.front();
  const PointF arcEnd = figure.GetPoint(false);
  figure.segments.insert(figure.segments.begin(), PolylineSegment{{State().currentPosition}});
  DrawLines(std::move(path));
  State().currentPosition = arcEnd;
}

void SceneDevice::DrawChord(const RectangleF& box, PointF start, PointF end) {
  if (!HasArea(box)) return;
  DrawShape(ShapePathFactory::ChordFromPoints(State().GetArcDirectionCode(), Normalized(box), start,
                                              end));
}

void SceneDevice::DrawPie(const RectangleF& box, PointF start, PointF end) {
  if (!HasArea(box)) return;
  DrawShape(
      ShapePathFactory::PieFromPoints(State().GetArcDirectionCode(), Normalized(box), start, end));
}

void SceneDevice::DrawEllipse(const RectangleF& box) {
  if (HasArea(box)) DrawShape(ShapePathFactory::Ellipse(Normalized(box)));
}

void SceneDevice::DrawRectangle(const RectangleF& rectangle) {
  DrawShape(VectorPath::FromRectangle(rectangle));
}

void SceneDevice::DrawRoundRect(const RectangleF& rectangle, SizeF corner) {
  DrawShape(ShapePathFactory::RoundRect(Normalized(rectangle), corner));
}

void SceneDevice::LineTo(PointF end) {
  DrawLines(VectorPath::FromLine(State().currentPosition, end));
}

void SceneDevice::DrawPolyline(Points points) {
  if (!points.empty()) DrawLines(ShapePathFactory::Polygon(std::move(points), false));
}

void SceneDevice::DrawPolyBezier(Points points) {
  if (!points.empty()) DrawLines(ShapePathFactory::FromPoints(points));
}

void SceneDevice::DrawPolygon(Points points) {
  if (!points.empty()) DrawShape(ShapePathFactory::Polygon(std::move(points), true));
}

void SceneDevice::DrawPolyPolyline(std::vector<Points> polylines) {
  std::erase_if(polylines, [](const Points& points) { return points.empty(); });
  DrawLines(ShapePathFactory::PolyPolygon(std::move(polylines), false));
}

void SceneDevice::DrawPolyPolygon(std::vector<Points> polygons) {
  std::erase_if(polygons, [](const Points& points) { return points.empty(); });
  DrawShape(ShapePathFactory::PolyPolygon(std::move(polygons), true));
}

void SceneDevice::FillRectangle(const RectangleF& rectangle) {
  Emit(VectorPath::FromRectangle(rectangle), nullptr, State().GetBrush());
}

void SceneDevice::FillRectangle(const RectangleF& rectangle, drawing::ArgbColor color) {
  Emit(VectorPath::FromRectangle(rectangle), nullptr, SolidBrushObject::MakeBrush(color));
}

void SceneDevice::FillOpaqueRectangle(const RectangleF& rectangle) {
  FillRectangle(rectangle, State().backgroundColour);
}

void SceneDevice::SetPixel(drawing::ArgbColor color, PointF point) {
  FillRectangle({point.x, point.y, 1, 1}, color);
}

void SceneDevice::DrawRegion(std::span<const RectangleF> region, scene::SharedPen pen,
                             scene::SharedBrush brush) {
  // A short record can draw a long region again and again.
  scene::Budget::Spend(scene::Cost::kNodesMade, std::ssize(region));
  VectorPath path;
  for (const RectangleF& r : region) path.figures.push_back(PathFigure::FromRectangle(r));
  Emit(std::move(path), std::move(pen), std::move(brush));
}

void SceneDevice::EmitCompletedPath(scene::SharedPen pen, scene::SharedBrush brush, bool close) {
  if (!State().pathBracket.CompletedPath() || (!pen && !brush)) return;
  VectorPath path = State().pathBracket.TakeCompletedPath(close);
  const AffineMatrix transform = State().GetTransform();
  if (!IsInvertible(transform)) return;
  path.Transform(transform.Invert());
  Emit(std::move(path), std::move(pen), std::move(brush));
}

void SceneDevice::FillPath() { EmitCompletedPath(nullptr, State().GetBrush(), true); }
void SceneDevice::StrokePath() { EmitCompletedPath(State().GetPen(), nullptr, false); }
void SceneDevice::StrokeAndFillPath() {
  EmitCompletedPath(State().GetPen(), State().GetBrush(), true);
}

void SceneDevice::SelectClipPath(RegionMode mode) {
  if (!State().pathBracket.CompletedPath()) return;
  VectorPath path = State().pathBracket.TakeCompletedPath(true);
  path.fillMode = PolyFillModes::ToFillMode(State().polyFillMode);
  State().SelectClipPath(path, mode);
}

}  // namespace korvo::metafile
