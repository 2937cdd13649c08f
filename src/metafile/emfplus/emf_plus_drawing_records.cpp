/*
 * Turns drawing records into scene nodes and hands them to the layers. A shape record first finds
 * its brush or pen, then its outline, and becomes a filled shape or a stroked line with caps. Both
 * steps read from the same data in turn, so their order is that of the record. Image records place
 * a node that is built at first use and kept with the image object. Records that refer to missing
 * objects draw nothing.
 */
#include <utility>

#include "metafile/emfplus/emf_plus_path_reader.h"
#include "metafile/emfplus/emf_plus_player.h"
#include "metafile/playback/path_bracket.h"
#include "metafile/playback/shape_path_factory.h"
#include "scene/budget.h"
#include "scene/embedded_image.h"
#include "scene/line_caps.h"
#include "scene/metafile_door.h"

// The EMF+ records that draw shapes and images.
namespace korvo::metafile {
namespace {

// The meaning of a bit depends on the record: 0x2000 closes the lines of kDrawLines, but sets the
// winding rule for kFillClosedCurve.
constexpr uint16_t kInlineColor = 0x8000, kCompressed = 0x4000;
constexpr uint16_t kIsClosed = 0x2000, kWinding = 0x2000;

bool IsFilling(EmfPlusRecordType type) {
  switch (type) {
    case EmfPlusRecordType::kFillRects:
    case EmfPlusRecordType::kFillPolygon:
    case EmfPlusRecordType::kFillEllipse:
    case EmfPlusRecordType::kFillPie:
    case EmfPlusRecordType::kFillRegion:
    case EmfPlusRecordType::kFillPath:
    case EmfPlusRecordType::kFillClosedCurve:
      return true;
    default:
      return false;
  }
}

RectangleF ReadRectangle(MetafileReader& data, uint16_t flags) {
  if ((flags & kCompressed) == 0) return data.ReadRectF();
  // Compressed rectangles take 8 bytes instead of 16. The two reads are separate declarators, so
  // the location is read before the size.
  const PointF location = data.ReadPointS(), size = data.ReadPointS();
  return {location.x, location.y, size.x, size.y};
}

VectorPath ReadRectangles(MetafileReader& data, uint16_t flags) {
  const int32_t count = data.ReadInt32();
  // Checked before the loop, so that a false count cannot make it grow the path without data.
  data.Require(count, (flags & kCompressed) == 0 ? 16 : 8);
  VectorPath path;
  for (int32_t i = 0; i < count; ++i) {
    path.figures.push_back(PathFigure::FromRectangle(ReadRectangle(data, flags)));
  }
  return path;
}

std::vector<PointF> ReadPoints(MetafileReader& data, uint16_t flags) {
  // The count must be taken from the data before the path reader goes on behind it.
  const int32_t count = data.ReadInt32();
  return EmfPlusPathReader(data).ReadPoints(count, flags);
}

}  // namespace

scene::SharedBrush EmfPlusPlayer::ReadBrush(const Record& record) {
  // The same four bytes hold either the colour itself or the id of a stored brush. Null means that
  // no brush is stored under the id.
  if (record.Has(kInlineColor)) {
    return std::make_shared<const drawing::Brush>(
        drawing::SolidBrushData{record.data.ReadArgbColor()});
  }
  const auto* brush = objects_.Find<scene::SharedBrush>(record.data.ReadUInt32());
  return brush ? *brush : nullptr;
}

void EmfPlusPlayer::PlayShapeRecord(const Record& record) {
  if (record.type < EmfPlusRecordType::kFillRects ||
      record.type > EmfPlusRecordType::kDrawBeziers) {
    return;
  }
  if (IsFilling(record.type)) {
    // The brush has to be read before the shape, whose data follows it.
    const scene::SharedBrush brush = ReadBrush(record);
    if (!brush) return;
    return layers_.AddNode(std::make_shared<scene::ShapeNode>(ReadShape(record), nullptr, brush));
  }
  // For kDrawPath the object id in the flags names the path, so the pen id moves into the data.
  // For the other lines the flags name the pen.
  const uint32_t penId =
      record.type == EmfPlusRecordType::kDrawPath ? record.data.ReadUInt32() : record.ObjectId();
  const auto* pen = objects_.Find<EmfPlusPenObject>(penId);
  if (pen) DrawLines(ReadShape(record), *pen);
}

VectorPath EmfPlusPlayer::ReadShape(const Record& record) {
  MetafileReader& data = record.data;
  const uint16_t flags = record.flags;
  switch (record.type) {
    case EmfPlusRecordType::kFillPath:
    case EmfPlusRecordType::kDrawPath:
      return GetStoredPath(record.ObjectId());
    case EmfPlusRecordType::kFillRegion:
      return GetStoredRegion(record.ObjectId());
    case EmfPlusRecordType::kFillRects:
    case EmfPlusRecordType::kDrawRects:
      return ReadRectangles(data, flags);
    case EmfPlusRecordType::kFillPolygon:
      return ShapePathFactory::Polygon(ReadPoints(data, flags), true);
    case EmfPlusRecordType::kDrawLines:
      return ShapePathFactory::Polygon(ReadPoints(data, flags), record.Has(kIsClosed));
    case EmfPlusRecordType::kDrawBeziers:
      return ShapePathFactory::FromPoints(ReadPoints(data, flags));
    case EmfPlusRecordType::kFillEllipse:
    case EmfPlusRecordType::kDrawEllipse:
      return ShapePathFactory::Ellipse(ReadRectangle(data, flags));
    case EmfPlusRecordType::kFillPie:
    case EmfPlusRecordType::kDrawPie:
    case EmfPlusRecordType::kDrawArc: {
      const float start = data.ReadSingle(), sweep = data.ReadSingle();
      const RectangleF box = ReadRectangle(data, flags);
      return record.type == EmfPlusRecordType::kDrawArc ? ShapePathFactory::Arc(box, start, sweep)
                                                        : ShapePathFactory::Pie(box, start, sweep);
    }
    // The closed and open curves come here, as their data starts with a tension.
    default:
      return ReadCurve(record);
  }
}

// Records of a few bytes may draw a long path again and again.
VectorPath EmfPlusPlayer::GetStoredPath(uint8_t id) const {
  constexpr int64_t kPointsPerNode = 20;
  const auto* path = objects_.Find<scene::SharedPath>(id);
  if (!path) return {};
  // A path of 1000 points costs 50 nodes. The division rounds down, so fewer than 20 points cost
  // nothing.
  scene::Budget::Spend(scene::Cost::kNodesMade, CountPoints(**path) / kPointsPerNode);
  return **path;
}

// Regions are cut out in pixels, and filled in the world, like all other shapes.
VectorPath EmfPlusPlayer::GetStoredRegion(uint8_t id) const {
  const auto* region = objects_.Find<SharedEmfPlusRegion>(id);
  const AffineMatrix transform = state_.transform.GetTransform();
  // A transform without an inverse offers no way back from pixels to the world, so the region is
  // empty.
  if (!region || !IsInvertible(transform)) return {};
  VectorPath path = (*region)->ToPolygons(transform).ToPath();
  // Under a scale of 2, a rectangle 10 wide is cut at 20 pixels and comes back as 10. The layers
  // can then treat it like the other shapes.
  path.Transform(transform.Invert());
  return path;
}

VectorPath EmfPlusPlayer::ReadCurve(const Record& record) {
  MetafileReader& data = record.data;
  const float tension = data.ReadSingle();
  if (record.type == EmfPlusRecordType::kDrawCurve) {
    const int64_t first = data.ReadInt32(), segments = data.ReadInt32();
    const int64_t count = data.ReadInt32();
    // A curve of n segments needs n + 1 points from the first one on: first 1 and 2 segments use
    // points 1, 2 and 3, so the count must be at least 4. The values are 64 bits wide to keep the
    // sum from overflowing.
    if (first < 0 || segments < 1 || count < first + segments + 1) return {};
    const auto points = EmfPlusPathReader(data).ReadPoints(count, record.flags & kCompressed);
    return ShapePathFactory::CardinalCurve(points, static_cast<size_t>(first),
                                           static_cast<size_t>(segments), tension);
  }
  const std::vector<PointF> points = ReadPoints(data, record.flags);
  // The front figure is used below, so a curve without points has to leave here.
  if (points.empty()) return {};
  VectorPath path = ShapePathFactory::ClosedCardinalCurve(points, tension);
  path.figures.front().isClosed = true;
  const bool fills = record.type == EmfPlusRecordType::kFillClosedCurve;
  if (fills && record.Has(kWinding)) path.fillMode = FillMode::kWinding;
  return path;
}

void EmfPlusPlayer::DrawLines(VectorPath path, const EmfPlusPenObject& pen) {
  // The line is still drawn without the cap; the flag just records that the picture is not
  // complete.
  if (pen.hasUnsupportedCap) context_.failed = true;
  auto shape = std::make_shared<scene::ShapeNode>(std::move(path), pen.pen);
  const float pixel = state_.transform.PixelLength();
  const auto caps = scene::PathStroker::Stroke(*shape, pixel);
  if (caps.empty()) return layers_.AddNode(std::move(shape));
  auto line = std::make_shared<scene::ContainerNode>();
  // The line and its caps go into one container, so that they are added to the layers as a single
  // node. The line comes first and the caps follow it.
  line->children.push_back(scene::LineCapGeometry::Wrap(*shape, pixel));
  line->children.insert(line->children.end(), caps.begin(), caps.end());
  layers_.AddNode(std::move(line));
}

// Metafiles are played at once: where that fails, this file may have other records to draw with.
std::shared_ptr<scene::SceneNode> EmfPlusPlayer::GetNode(const EmfPlusImageObject& image) {
  // The node is kept in the image object, so drawing the same image again does not decode or play
  // it again. A metafile that fails is not kept, and is tried anew by the next record.
  if (image.node) return image.node;
  const drawing::ImageFormat format = drawing::ImageFormatSniffer::DetectFormat(*image.file);
  if (!drawing::IsMetafile(format)) return image.node = scene::MakeImageNode(image.file);
  const drawing::ImageInfo info = drawing::ImageFormatSniffer::ReadImageInfo(*image.file, format);
  const SizeF size{static_cast<float>(info.width), static_cast<float>(info.height)};
  const auto scene = scene::PlayMetafile(*image.file, size, {});
  if (!scene) {
    context_.failed = true;
    return nullptr;
  }
  // The played scene is moved to the left and top of its bounds, where the source rectangle of the
  // record expects it. Appending puts the move after the scene's own transform.
  scene->transform.Translate(static_cast<float>(info.left), static_cast<float>(info.top),
                             MatrixOrder::kAppend);
  return image.node = scene;
}

bool EmfPlusPlayer::PlayImageRecord(const Record& record) {
  const bool hasPoints = record.type == EmfPlusRecordType::kDrawImagePoints;
  // The result tells whether the record was an image record, not whether something was drawn: a
  // missing image still gives true.
  if (!hasPoints && record.type != EmfPlusRecordType::kDrawImage) return false;
  const auto* image = objects_.Find<EmfPlusImageObject>(record.ObjectId());
  if (!image) return true;
  MetafileReader& data = record.data;
  data.Skip(4);  // attributes
  const int32_t unit = data.ReadInt32();
  const RectangleF source = units_.RectToPixels(unit, data.ReadRectF());
  // Points give a parallelogram, which can turn or skew the image, while a rectangle can just move
  // and scale it.
  const AffineMatrix transform =
      hasPoints ? AffineMatrix::FromRectToParallelogram(ReadPoints(data, record.flags), source)
                : AffineMatrix::RectToRect(source, ReadRectangle(data, record.flags));
  // Testing the transform first saves decoding an image whose target has no area.
  const auto node = IsInvertible(transform) ? GetNode(*image) : nullptr;
  if (!node) return true;

  // The node may be shared by several records, so the place and the clip go on a new container and
  // not on the node itself.
  auto placed = std::make_shared<scene::ContainerNode>();
  placed->transform = transform;
  placed->clip = std::make_shared<const VectorPath>(VectorPath::FromRectangle(source));
  placed->children.push_back(node);
  layers_.AddNode(std::move(placed));
  return true;
}

}  // namespace korvo::metafile
