/*
 * Makes paths of what the records draw and sends them on with the pen and brush of the state.
 * Lines and shapes pass through DrawLines or DrawShape, which put them into the path bracket while
 * it is open, and otherwise through EmitByMode, which either adds a node to the scene or combines
 * the shape with the picture. Fills and regions go straight to Emit, so neither the bracket nor
 * the drawing mode affects them. A finished path is taken out of the bracket once, to be drawn or
 * to become a clip.
 */
#include "metafile/playback/scene_device.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "metafile/playback/shape_path_factory.h"
#include "scene/budget.h"

namespace korvo::metafile {
namespace {

// Negative sizes count as an area, since Normalized turns them round later.
bool HasArea(const RectangleF& r) { return r.width != 0 && r.height != 0; }

// How a drawing mode combines what is drawn with the picture; nothing for those that cover it.
std::optional<RasterOperation> CombinationOf(int rop2) {
  // For any other mode the result is empty, and EmitByMode then draws as if the shape covers the
  // picture.
  constexpr int kXorPen = 7, kMaskPen = 9, kMergePen = 15;
  if (rop2 == kXorPen) return RasterOperation::kSrcInvert;
  if (rop2 == kMaskPen) return RasterOperation::kSrcAnd;
  if (rop2 == kMergePen) return RasterOperation::kSrcPaint;
  return std::nullopt;
}

// Where a path can be seen: its corners reach farther out than half the pen.
RectangleF SeenArea(const VectorPath& path, const scene::SharedPen& pen) {
  // A pen 4 wide with a miter limit of 10 reaches 20. With a limit of 1 it still reaches 3, as the
  // corner of a square cap lies about 1.42 half widths away. Too small an area would cut the shape
  // off when it is combined.
  const float reach = pen ? pen->width / 2 * std::max(pen->miterLimit, 1.5f) : 0;
  const RectangleF box = PathBoundsVisitor::Measure(path);
  return {box.x - reach, box.y - reach, box.width + 2 * reach, box.height + 2 * reach};
}

}  // namespace

void SceneDevice::Emit(VectorPath path, scene::SharedPen pen, scene::SharedBrush brush) {
  if (!pen && !brush) return;
  // A path does not know the state, so the fill mode is set at the moment of drawing.
  path.fillMode = PolyFillModes::ToFillMode(State().polyFillMode);
  AddNode(std::make_shared<scene::ShapeNode>(std::move(path), std::move(pen), std::move(brush)));
}

void SceneDevice::EmitByMode(VectorPath path, scene::SharedPen pen, scene::SharedBrush brush) {
  const auto operation = CombinationOf(State().rop2);
  if (!operation) return Emit(std::move(path), std::move(pen), std::move(brush));
  if (!pen && !brush) return;
  path.fillMode = PolyFillModes::ToFillMode(State().polyFillMode);
  // Measured before the path and the pen are moved into the node.
  const RectangleF area = SeenArea(path, pen);
  scene::ShapeNode shape(std::move(path), std::move(pen), std::move(brush));
  // The node lives only for this call, so it must be used up at once and not be kept.
  context.Combine(shape, area, *operation);
}

void SceneDevice::DrawLines(VectorPath path) {
  // The pen plays no part yet; the one selected when the path is stroked will count.
  if (State().pathBracket.IsOpen()) return State().pathBracket.AddPath(std::move(path));
  EmitByMode(std::move(path), State().GetPen(), nullptr);
}

void SceneDevice::DrawShape(VectorPath path) {
  if (State().pathBracket.IsOpen()) return State().pathBracket.AddPath(std::move(path));
  EmitByMode(std::move(path), State().GetPen(), State().GetBrush());
}

void SceneDevice::DrawArc(const RectangleF& box, PointF start, PointF end) {
  if (!HasArea(box)) return;
  DrawLines(
      ShapePathFactory::ArcFromPoints(State().GetArcDirectionCode(), Normalized(box), start, end));
}

void SceneDevice::ArcTo(const RectangleF& box, PointF start, PointF end) {
  // Without an area there is no arc to go to, and the current position stays.
  if (!HasArea(box)) return;
  VectorPath path =
      ShapePathFactory::ArcFromPoints(State().GetArcDirectionCode(), Normalized(box), start, end);
  PathFigure& figure = path.figures.front();
  const PointF arcEnd = figure.GetPoint(false);
  // Put before the arc, the single point makes the figure start at the current position, and the
  // arc's start is joined to it by a line.
  figure.segments.insert(figure.segments.begin(), PolylineSegment{{State().currentPosition}});
  DrawLines(std::move(path));
  // Moved also while a bracket is open, so that the next line goes on from the arc.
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
  // There is no test for an area here or in DrawRectangle, so flat rectangles are passed on as
  // well.
  DrawShape(ShapePathFactory::RoundRect(Normalized(rectangle), corner));
}

void SceneDevice::LineTo(PointF end) {
  DrawLines(VectorPath::FromLine(State().currentPosition, end));
}

void SceneDevice::DrawPolyline(Points points) {
  // The flag tells whether the figure is closed: false for lines, true for polygons.
  if (!points.empty()) DrawLines(ShapePathFactory::Polygon(std::move(points), false));
}

void SceneDevice::DrawPolyBezier(Points points) {
  if (!points.empty()) DrawLines(ShapePathFactory::FromPoints(points));
}

void SceneDevice::DrawPolygon(Points points) {
  if (!points.empty()) DrawShape(ShapePathFactory::Polygon(std::move(points), true));
}

void SceneDevice::DrawPolyPolyline(std::vector<Points> polylines) {
  // Empty members are dropped one by one, so that the others are still drawn.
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
  // The square is one unit of the records wide, so its size in the picture follows the transform.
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

void SceneDevice::FrameRegion(std::span<const RectangleF> region, SizeF thickness,
                              scene::SharedBrush brush) {
  scene::Budget::Spend(scene::Cost::kNodesMade, std::ssize(region));
  const drawing::PolygonRegion whole(region);
  drawing::PolygonRegion inside = whole;
  // What stays inside after a shift to each of the four sides is farther from the border than the
  // thickness. For a square from 0 to 10 and a thickness of 2 x 1, that is 2 to 8 across and 1 to
  // 9 down; the frame is the rest. Working on the whole region keeps edges where its rectangles
  // touch from being framed.
  for (const SizeF& shift : {SizeF{thickness.width, 0}, SizeF{-thickness.width, 0},
                             SizeF{0, thickness.height}, SizeF{0, -thickness.height}}) {
    drawing::PolygonRegion shifted = whole;
    shifted.Transform({1, 0, 0, 1, shift.width, shift.height});
    inside.Intersect(shifted);
  }
  drawing::PolygonRegion frame = whole;
  frame.Exclude(inside);
  Emit(frame.ToPath(), nullptr, std::move(brush));
}

void SceneDevice::EmitCompletedPath(scene::SharedPen pen, scene::SharedBrush brush, bool close) {
  // Tested before the path is taken: with neither pen nor brush, it stays in the bracket.
  if (!State().pathBracket.CompletedPath() || (!pen && !brush)) return;
  VectorPath path = State().pathBracket.TakeCompletedPath(close);
  const AffineMatrix transform = State().GetTransform();
  if (!IsInvertible(transform)) return;
  // The finished path is in device units, but nodes are given in the coordinates of the records.
  // If the transform doubles, the point 20, 10 becomes 10, 5 here and is doubled again when it is
  // drawn.
  path.Transform(transform.Invert());
  EmitByMode(std::move(path), std::move(pen), std::move(brush));
}

void SceneDevice::FillPath() { EmitCompletedPath(nullptr, State().GetBrush(), true); }
// Open figures stay open for the pen; the two methods that fill have them closed.
void SceneDevice::StrokePath() { EmitCompletedPath(State().GetPen(), nullptr, false); }
void SceneDevice::StrokeAndFillPath() {
  EmitCompletedPath(State().GetPen(), State().GetBrush(), true);
}

void SceneDevice::SelectClipPath(RegionMode mode) {
  if (!State().pathBracket.CompletedPath()) return;
  VectorPath path = State().pathBracket.TakeCompletedPath(true);
  // The fill mode decides what counts as inside the clip. The path stays in device units here,
  // unlike in EmitCompletedPath.
  path.fillMode = PolyFillModes::ToFillMode(State().polyFillMode);
  State().SelectClipPath(path, mode);
}

}  // namespace korvo::metafile
