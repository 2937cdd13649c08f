/*
 * Turns the vertices and index lists of a gradient record into a container of filled shapes. The
 * vertices are read first, because the areas after them refer to corners by index. Two corners
 * give a rectangle with a linear gradient, three a triangle with a path gradient. Areas without
 * extent are left out.
 */
#include "metafile/emf/gradient_fill.h"

#include <algorithm>
#include <string>
#include <utility>

#include "common/numbers.h"

namespace korvo::metafile {
namespace {

template <typename T>
scene::SharedBrush Share(T brush) {
  return std::make_shared<drawing::Brush>(std::move(brush));
}

}  // namespace

std::shared_ptr<scene::ContainerNode> GradientFill::Read(MetafileReader& record) {
  const uint32_t vertices = record.ReadUInt32();
  const uint32_t areas = record.ReadUInt32();
  const auto mode = static_cast<Mode>(record.ReadUInt32());
  if (mode > Mode::kTriangle) {
    throw InvalidOperationException("There is no gradient mode " +
                                    std::to_string(static_cast<uint32_t>(mode)) + ".");
  }
  GradientFill fill;
  fill.ReadVertices(record, vertices);
  for (uint32_t i = 0; i < areas; ++i) {
    // These references stay good because the vertex list no longer grows once the areas are read.
    const Vertex& a = fill.ReadCorner(record);
    const Vertex& b = fill.ReadCorner(record);
    if (mode == Mode::kTriangle) {
      fill.AddTriangle(a, b, fill.ReadCorner(record));
    } else {
      fill.AddRectangle(a, b, mode == Mode::kVertical);
    }
  }
  return std::move(fill.areas_);
}

void GradientFill::ReadVertices(MetafileReader& record, int64_t count) {
  constexpr int kVertexSize = 16;
  record.Require(count, kVertexSize);
  // 16 bits, of which the upper ones count.
  const auto readChannel = [&] { return std::min(record.ReadUInt16() / 255, 255); };
  for (int64_t i = 0; i < count; ++i) {
    const PointF point = record.ReadPointL();
    const int red = readChannel(), green = readChannel(), blue = readChannel();
    // The last two of the 16 bytes are passed over, and alpha is set to 255 instead.
    record.Skip(2);
    vertices_.push_back({point, {255, red, green, blue}});
  }
}

const GradientFill::Vertex& GradientFill::ReadCorner(MetafileReader& record) const {
  return At(vertices_, record.ReadUInt32());
}

// A vertical gradient is a horizontal one with its axes exchanged.
void GradientFill::AddRectangle(const Vertex& from, const Vertex& to, bool isVertical) {
  const RectangleF area = FromEdges(from.point.x, from.point.y, to.point.x, to.point.y);
  if (area.width == 0 || area.height == 0) return;
  const auto shape = areas_->Add<scene::ShapeNode>(
      VectorPath::FromRectangle(area), nullptr,
      Share(drawing::LinearGradientBrushData(from.color, to.color, area)));
  if (!isVertical) return;
  // For an area 10 wide and 20 high at the origin, the corner (10, 0) goes to (0, 20) and (0, 20)
  // to (10, 0), so the colours run downwards within the same bounds.
  const PointF corners[] = {area.Location(), {area.x, area.Bottom()}, {area.Right(), area.y}};
  shape->transform = AffineMatrix::FromRectToParallelogram(corners, area);
}

void GradientFill::AddTriangle(const Vertex& a, const Vertex& b, const Vertex& c) {
  PathFigure figure;
  figure.segments = {PolylineSegment{{a.point, b.point, c.point}}};
  figure.isClosed = true;
  drawing::PathGradientBrushData brush;
  brush.wrapMode = drawing::WrapMode::kClamp;
  brush.boundaryPath.figures = {figure};
  // With the centre on a corner, its colour runs out towards the opposite edge.
  brush.centerPoint = a.point;
  brush.centerColor = a.color;
  brush.surroundColors = {a.color, b.color, c.color};
  if (!brush.HasArea()) return;
  // The path is copied before the brush is moved from, as the order in which arguments are
  // evaluated is open.
  VectorPath path = brush.boundaryPath;
  areas_->Add<scene::ShapeNode>(std::move(path), nullptr, Share(std::move(brush)));
}

}  // namespace korvo::metafile
