/*
 * Draws the ends of open lines as shapes of their own and shortens the lines beneath them. SetCap
 * chooses the kind of cap on the pen; then Stroke builds the caps of a shape and Wrap gives its
 * line, cut back to make room. Both take the shape as it was before cutting, because both look for
 * the tip and direction of an end with FindEnd, and caps built on a cut line would sit too far
 * back. Outlines are made around the origin, then sized, turned and moved to the tip.
 */
#include "scene/line_caps.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <string>

#include "common/errors.h"

namespace korvo::scene {
namespace {

using drawing::LineCapDescriptor;
using drawing::LineCapKind;
using drawing::LineCapSet;
using drawing::PenLineCap;

// By width and length: small, medium, large.
constexpr float kSizeFactors[] = {0.65f, 1, 1.68f};
// The first index is the cap's width, the second its length, here and in the next two tables. In a
// size, `width` scales across the line and `height` along it.
constexpr SizeF kArrowSizes[][3] = {{{0.7f, 0.75f}, {0.7f, 1.1f}, {0.7f, 1.6f}},
                                    {{1, 0.65f}, {0.97f, 1}, {1, 1.5f}},
                                    {{1.4f, 0.65f}, {1.4f, 0.97f}, {1.4f, 1.4f}}};
// In line widths. A positive offset draws the arrow back into the line, a negative one pushes it
// beyond the tip.
constexpr float kArrowOffsets[][3] = {{0, -0.3f, 0.6f}, {0.33f, 0, -0.4f}, {0.33f, 0.2f, 0}};
constexpr float kArrowNotches[][3] = {{0.6f, 1.5f, 2}, {0.6f, 1, 1.4f}, {0.6f, 0.8f, 1}};

// Where a line ends, and the point before that.
struct LineEnd {
  size_t segment;  // of the figure
  PointF tip, inner;

  // Not of length 1, but not zero either, since FindEnd gives no end whose two points are equal.
  // Turn and CutEnd divide by this length.
  PointF Outwards() const { return {tip.x - inner.x, tip.y - inner.y}; }
};

bool HasCaps(const LineCapSet& caps) {
  return caps.startCap.kind != LineCapKind::kNone || caps.endCap.kind != LineCapKind::kNone;
}

// The first segment from this end that is no mere dot under the pen.
size_t FindSegment(const PathFigure& figure, bool atStart, float penWidth) {
  // The figure must have a segment, or `count - 1` would wrap around.
  const size_t count = figure.segments.size();
  for (size_t i = 0; i < count; ++i) {
    const size_t index = atStart ? i : count - 1 - i;
    const RectangleF bounds = PathBoundsVisitor::MeasureSegment(figure.segments[index]);
    // Under a pen 5 wide, a segment of 3 by 2 is passed over: its direction would turn the cap at
    // random.
    if (bounds.width >= penWidth || bounds.height >= penWidth) return index;
  }
  // With nothing but dots, the outermost one has to do.
  return atStart ? 0 : count - 1;
}

PointF InnerPointOf(const CubicBezierSegment& curve, bool atStart) {
  const auto& [start, first, second, end] = curve.points;
  const PointF tip = atStart ? start : end, other = atStart ? end : start;
  const PointF controls[] = {atStart ? first : second, atStart ? second : first};
  // A control point that lies on the tip gives no direction, so the next point that differs from
  // it is taken.
  PointF inner = controls[0] != tip ? controls[0] : controls[1] != tip ? controls[1] : other;
  // A curve that is nearly upright may still leave its end sideways.
  const bool isUpright = std::abs(end.y - start.y) >= 30 * std::abs(end.x - start.x);
  // A curve that rises 60 and goes 2 aside counts as upright, as 60 >= 30 * 2. Its control point
  // would lay the cap flat, so a point on the curve close to the end gives the direction instead.
  if (inner.y == tip.y && isUpright) {
    inner = GeometryMath::CubicBezierPoint(start, first, second, end, atStart ? 0.075 : 0.925);
  }
  return inner;
}

// Nothing where all points are one.
std::optional<LineEnd> FindEnd(const PathFigure& figure, bool atStart, float penWidth,
                               float pixel) {
  const size_t index = FindSegment(figure, atStart, penWidth);
  const PathSegment& segment = figure.segments[index];
  const std::span<const PointF> points = GetPoints(segment);
  if (const auto* curve = std::get_if<CubicBezierSegment>(&segment)) {
    const LineEnd end{index, atStart ? points.front() : points.back(),
                      InnerPointOf(*curve, atStart)};
    return end.tip == end.inner ? std::nullopt : std::optional(end);
  }
  // Counts from the end in question, so that one loop serves both.
  const auto at = [&](size_t i) { return points[atStart ? i : points.size() - 1 - i]; };
  for (size_t i = 0; i + 1 < points.size(); ++i) {
    const bool isLast = i + 2 == points.size();
    const float distance = GeometryMath::Distance(at(i), at(i + 1));
    // Steps too short to see are skipped, and the tip moves inwards with them. With a pixel of 1
    // and points at 0, 0.5 and 10, the tip is 0.5 and the inner point 10. The last step may be of
    // any length but zero, so that a tiny line still has its caps.
    if (distance >= 0.7f * pixel || (isLast && distance > 0))
      return LineEnd{index, at(i), at(i + 1)};
  }
  return {};
}

// Turns what points up so that it points this way.
AffineMatrix Turn(PointF direction) {
  const float length = std::hypot(direction.x, direction.y);
  const float x = direction.x / length, y = direction.y / length;
  // For the direction (3, 0) this is {0, 1, -1, 0}, which takes the upward (0, -1) to (1, 0).
  return {-y, x, -x, -y, 0, 0};
}

// Outlines lie below their tip, which is at (0, 0).
class CapBuilder {
 public:
  // Keeps a reference to the pen, which must outlive the builder. The brush is copied once and
  // shared by the caps. The least width keeps arrows visible on thin lines.
  CapBuilder(const drawing::Pen& pen, float pixel)
      : pen_(pen),
        brush_(pen.brush ? std::make_shared<const drawing::Brush>(*pen.brush) : nullptr),
        pixel_(pixel),
        width_(std::max(pen.caps.capWidth, 0.75f * pixel)) {}

  std::shared_ptr<ShapeNode> Build(const LineCapDescriptor& cap, const LineEnd& end) const {
    if (cap.kind == LineCapKind::kCustom) return BuildCustom(cap, end);
    const auto width = static_cast<int>(cap.width), length = static_cast<int>(cap.length);
    AffineMatrix matrix;
    if (cap.kind == LineCapKind::kArrow) {
      // An arrow's outline has its full size already and is just shifted along the line; the other
      // kinds are drawn for a width of 1 and scaled.
      matrix.dy = width_ * kArrowOffsets[width][length];
    } else {
      // With a cap width of 4 and a pixel of 1, a medium triangle becomes 3 * 4 = 12 wide and 12
      // long.
      const float size = std::max(pen_.caps.capWidth, 2 * pixel_);
      matrix = {kSizeFactors[width] * size, 0, 0, kSizeFactors[length] * size, 0, 0};
    }
    // Appended, so that the size and offset above act along the line's own axes. Moving to the tip
    // comes last, or the turn would swing the cap around the origin.
    matrix.Multiply(Turn(end.Outwards()), MatrixOrder::kAppend);
    matrix.Translate(end.tip.x, end.tip.y, MatrixOrder::kAppend);
    PathFigure outline = Outline(cap.kind, width, length);
    outline.isClosed = true;
    outline.Transform(matrix);
    return std::make_shared<ShapeNode>(VectorPath{{outline}}, nullptr, brush_);
  }

 private:
  PathFigure Outline(LineCapKind kind, int width, int length) const {
    PathFigure figure;
    switch (kind) {
      case LineCapKind::kTriangle:
        return {{PolylineSegment{{{-1.5f, 3}, {0, 0}, {1.5f, 3}}}}};
      case LineCapKind::kStealth:
        return {{PolylineSegment{{{-1.5f, 3}, {0, 0}, {1.5f, 3}, {0, 1.8f}}}}};
      case LineCapKind::kDiamond:
        // Like the oval, it has its middle on the tip, so half of it stands out beyond the line.
        // CapLength is 0 for both, and the line runs on to that middle.
        return {{PolylineSegment{{{0, -1.5f}, {1.5f, 0}, {0, 1.5f}, {-1.5f, 0}}}}};
      case LineCapKind::kOval:
        figure.AddArc({{-1.5f, -1.5f, 3, 3}, 0, 360});
        return figure;
      case LineCapKind::kArrow:
      default:
        return OutlineArrow(width, length);
    }
  }

  // Its barbs are round.
  PathFigure OutlineArrow(int width, int length) const {
    const SizeF scale = kArrowSizes[width][length];
    // A width of 4 with a pixel of 1 gives max(4, 2) * 3.5 = 14. At medium size the barbs then lie
    // (0.433 * 4 + 14) * 1, about 15.7, behind the tip.
    const float size = std::max(width_, 2 * pixel_) * 3.5f;
    const float across = (0.577f * size - 0.25f * width_) * scale.width;
    const float along = (0.433f * width_ + size) * scale.height;
    const auto barb = [&](float x) {
      return RectangleF{x - width_ / 2, along - width_ / 2, width_, width_};
    };
    PathFigure figure;
    figure.segments.push_back(PolylineSegment{{{0, 0}}});
    // The outline goes from the tip around one barb, to the notch on the axis, around the other
    // barb and back. Both arcs sweep the same way, from 330 over 60 to 150 and from 30 over 120 to
    // 210, so that it does not cross itself at the barbs.
    figure.AddArc({barb(across), 330, 180});
    figure.segments.push_back(PolylineSegment{{{0, 2 * width_ * kArrowNotches[width][length]}}});
    figure.AddArc({barb(-across), 30, 180});
    return figure;
  }

  // The pen's own shape, for which the line ends upwards.
  std::shared_ptr<ShapeNode> BuildCustom(const LineCapDescriptor& cap, const LineEnd& end) const {
    // SetCap can choose a custom kind without a shape; such an end gets no cap.
    if (!cap.customCap) return nullptr;
    const drawing::CustomLineCap& custom = *cap.customCap;
    const float size = pen_.caps.capWidth * custom.widthScale;
    AffineMatrix matrix{size, 0, 0, size, 0, 0};
    const PointF outwards = end.Outwards();
    // Turned the other way than the built-in outlines: what this shape has at positive y comes to
    // lie beyond the tip.
    matrix.Multiply(Turn({-outwards.x, -outwards.y}), MatrixOrder::kAppend);
    matrix.Translate(end.tip.x, end.tip.y, MatrixOrder::kAppend);
    VectorPath path = custom.path;
    path.Transform(matrix);
    if (custom.isFilled) return std::make_shared<ShapeNode>(std::move(path), nullptr, brush_);
    // A copy, because the line itself is still drawn with the shape's own pen and must keep its
    // width.
    auto pen = std::make_shared<drawing::Pen>(pen_);
    pen->width *= custom.widthScale;
    return std::make_shared<ShapeNode>(std::move(path), std::move(pen));
  }

  const drawing::Pen& pen_;
  SharedBrush brush_;
  float pixel_, width_;
};

// How much shorter the line is for a cap.
float CapLength(const LineCapDescriptor& cap, float capWidth) {
  const auto width = static_cast<int>(cap.width), length = static_cast<int>(cap.length);
  switch (cap.kind) {
    case LineCapKind::kTriangle:
    case LineCapKind::kStealth:
      // Half of the outline's length of 3, so that the line ends inside the cap. It also reaches
      // past the notch of a stealth cap, which is 1.8 from the tip.
      return capWidth * 1.5f * kSizeFactors[length];
    case LineCapKind::kArrow:
      // A medium arrow on a cap width of 4 shortens the line by 4 * 1 * 1.3 = 5.2.
      return capWidth * kArrowSizes[width][length].height *
             (width == 0 && length == 2 ? 1.5f : 1.3f);
    case LineCapKind::kCustom:
      return cap.customCap ? capWidth * cap.customCap->baseInset : 0;
    default:
      return 0;
  }
}

// Takes `length` off one end. `end` must come from FindEnd for this very figure and the same
// `atStart`, as its segment index is used as it is.
void CutEnd(PathFigure& figure, const LineEnd& end, bool atStart, float length) {
  auto& segments = figure.segments;
  if (atStart) {
    // The dots that FindSegment passed over lie outside the new end and go with it.
    segments.erase(segments.begin(), segments.begin() + static_cast<ptrdiff_t>(end.segment));
  } else {
    segments.resize(end.segment + 1);
  }
  const PointF outwards = end.Outwards();
  // The cut may lie beyond the inner point: for a tip at 10, an inner point at 4 and a length of
  // 9, the part is 9 / 6 = 1.5 and the cut is at 1.
  const float part = length / std::hypot(outwards.x, outwards.y);
  const PointF cut{end.tip.x - outwards.x * part, end.tip.y - outwards.y * part};
  PathSegment& segment = atStart ? segments.front() : segments.back();
  auto* line = std::get_if<PolylineSegment>(&segment);
  // Other segments have no list of points to shorten, so just their outer point is set to the cut.
  if (!line) return atStart ? SetStartPoint(segment, cut) : SetEndPoint(segment, cut);

  const auto isBeyond = [&](PointF p) {
    // Positive for points on the tip's side of a line through the cut, square to the end's
    // direction.
    return (p.x - cut.x) * outwards.x + (p.y - cut.y) * outwards.y > 0;
  };
  std::vector<PointF>& points = line->points;
  if (atStart) {
    // The last point is kept even if it lies beyond the cut, so that a line remains between it and
    // the cut. The other branch does the same: points at 0, 4 and 10 with a cut at 1 become 0 and
    // 1.
    const auto kept = std::find_if_not(points.begin(), points.end() - 1, isBeyond);
    points.erase(points.begin(), kept);
    points.insert(points.begin(), cut);
  } else {
    while (points.size() > 1 && isBeyond(points.back())) points.pop_back();
    points.push_back(cut);
  }
}

}  // namespace

// Gives the caps alone, in the order of the figures, start before end. The result is empty for a
// pen without caps, and Wrap has to supply the line.
std::vector<std::shared_ptr<ShapeNode>> PathStroker::Stroke(const ShapeNode& shape, float pixel) {
  std::vector<std::shared_ptr<ShapeNode>> shapes;
  if (!shape.pen || !HasCaps(shape.pen->caps)) return shapes;
  const LineCapSet& caps = shape.pen->caps;
  const CapBuilder builder(*shape.pen, pixel);
  for (const PathFigure& figure : shape.path.figures) {
    // A closed figure has no ends, and FindSegment needs at least one segment.
    if (figure.isClosed || figure.segments.empty()) continue;
    for (const bool atStart : {true, false}) {
      const LineCapDescriptor& cap = atStart ? caps.startCap : caps.endCap;
      if (cap.kind == LineCapKind::kNone) continue;
      const auto end = FindEnd(figure, atStart, shape.pen->width, pixel);
      if (!end) continue;
      if (auto node = builder.Build(cap, *end)) shapes.push_back(std::move(node));
    }
  }
  return shapes;
}

std::shared_ptr<ShapeNode> LineCapGeometry::Wrap(const ShapeNode& shape, float pixel) {
  // The brush is left out, so a shape's fill has to be drawn apart from this. The cuts below
  // change the copied path and not the shape.
  auto line = std::make_shared<ShapeNode>(shape.path, shape.pen);
  if (!shape.pen) return line;
  const LineCapSet& caps = shape.pen->caps;
  for (PathFigure& figure : line->path.figures) {
    if (figure.isClosed || figure.segments.empty()) continue;
    for (const bool atStart : {true, false}) {
      const float length = CapLength(atStart ? caps.startCap : caps.endCap, caps.capWidth);
      // Not just a shortcut: a cut of length 0 would still drop the dots at the end.
      if (length == 0) continue;
      // Looked for after the start was cut, because erasing segments shifts the indices and may
      // have moved the points that give the direction.
      const auto end = FindEnd(figure, atStart, shape.pen->width, pixel);
      if (end) CutEnd(figure, *end, atStart, length);
    }
  }
  return line;
}

// Splits one value into the pen's plain cap and the kind of shape to draw on the end. The shape's
// size and its custom outline are left as they are. An unknown value throws before the pen is
// changed.
void LineCapMapper::SetCap(drawing::Pen& pen, int32_t value, bool isStart) {
  auto cap = static_cast<PenLineCap>(value);
  LineCapKind kind = LineCapKind::kNone;
  switch (cap) {
    case PenLineCap::kFlat:
    case PenLineCap::kSquare:
    case PenLineCap::kRound:
    case PenLineCap::kNoAnchor:
    case PenLineCap::kAnchorMask:
      break;
    case PenLineCap::kTriangle:
      // No shape is built for this one: the line ends round instead.
      cap = PenLineCap::kRound;
      break;
    case PenLineCap::kSquareAnchor:
    case PenLineCap::kDiamondAnchor:
      kind = LineCapKind::kDiamond;
      break;
    case PenLineCap::kRoundAnchor:
      kind = LineCapKind::kOval;
      break;
    case PenLineCap::kArrowAnchor:
      // An arrow anchor becomes the plain triangle, not the arrow with round barbs.
      kind = LineCapKind::kTriangle;
      break;
    case PenLineCap::kCustom:
      kind = LineCapKind::kCustom;
      break;
    default:
      throw ArgumentOutOfRangeException("There is no line cap " + std::to_string(value) + ".");
  }
  // The line ends flat under a shape, so that no round or square end of its own shows beside it.
  if (kind != LineCapKind::kNone) cap = PenLineCap::kFlat;
  (isStart ? pen.startCap : pen.endCap) = cap;
  (isStart ? pen.caps.startCap : pen.caps.endCap).kind = kind;
}

}  // namespace korvo::scene
