/*
 * Decodes brushes and pens from a byte stream whose optional fields are announced by flags. The
 * fields have no offsets of their own, so a field that is present must be read even where its
 * value is not used, or what follows is read from the wrong place. Gradients share one routine for
 * their optional tail. A pen ends with a whole brush and goes through the same brush reader as a
 * brush object.
 */
#include <string>
#include <utility>

#include "metafile/emfplus/emf_plus_object_parser.h"
#include "scene/line_caps.h"

// The brushes and pens of EMF+ files.
namespace korvo::metafile {
namespace {

using drawing::Brush;

// Either of the two blend bits announces factors, so 0x12 means a transform and blend factors.
enum BrushDataFlags : uint32_t {
  kHasPath = 0x01,
  kHasTransform = 0x02,
  kHasPresetColors = 0x04,
  kHasBlendFactors = 0x08 | 0x10
};

// The optional fields of a pen are stored in the order of these bits, and ReadPen tests them in
// that order.
enum PenDataFlags : uint32_t {
  kPenTransform = 0x0001,
  kStartCap = 0x0002,
  kEndCap = 0x0004,
  kJoin = 0x0008,
  kMiterLimit = 0x0010,
  kLineStyle = 0x0020,
  kDashedLineCap = 0x0040,
  kDashOffset = 0x0080,
  kDashedLine = 0x0100,
  kNonCenter = 0x0200,
  kCompoundLine = 0x0400,
  kCustomStartCap = 0x0800,
  kCustomEndCap = 0x1000
};

// The range is tested before the cast, so values such as -1 or 5 become kClamp.
drawing::WrapMode ToWrapMode(int32_t value) {
  return value >= 0 && value <= 4 ? static_cast<drawing::WrapMode>(value)
                                  : drawing::WrapMode::kClamp;
}

std::vector<drawing::ArgbColor> ReadColors(MetafileReader& reader) {
  const int32_t count = reader.ReadInt32();
  // The count is checked against the data before it sizes the vector, where a negative one would
  // turn into a huge size.
  reader.Require(count, 4);
  std::vector<drawing::ArgbColor> colors(static_cast<size_t>(count));
  for (drawing::ArgbColor& color : colors) color = reader.ReadArgbColor();
  return colors;
}

}  // namespace

// The result is empty just for a path gradient without area. An unknown type throws, since the
// length of its data cannot be told.
std::optional<Brush> EmfPlusObjectParser::ReadBrush() {
  enum Type { kSolid, kHatch, kTexture, kPathGradient, kLinearGradient };
  reader_.Skip(4);  // version
  switch (const int32_t type = reader_.ReadInt32()) {
    case kSolid:
      return drawing::SolidBrushData{reader_.ReadArgbColor()};
    case kHatch: {
      drawing::HatchBrushData hatch;
      hatch.hatchStyle = reader_.ReadInt32();
      hatch.foreColor = reader_.ReadArgbColor();
      hatch.backColor = reader_.ReadArgbColor();
      return hatch;
    }
    case kTexture:
      return ReadTexture();
    case kPathGradient:
      return ReadPathGradient();
    case kLinearGradient:
      return ReadLinearGradient();
    default:
      throw ArgumentOutOfRangeException("There is no EMF+ brush type " + std::to_string(type) +
                                        ".");
  }
}

Brush EmfPlusObjectParser::ReadTexture() {
  drawing::TextureBrushData brush;
  const uint32_t flags = reader_.ReadUInt32();
  brush.wrapMode = ToWrapMode(reader_.ReadInt32());
  if ((flags & kHasTransform) != 0) brush.transform = reader_.ReadXForm();
  // The image comes last, as bitmap data takes all bytes that remain.
  brush.image = ReadImage();
  if (!brush.image) throw ArgumentException("A texture brush has no image.");
  return brush;
}

Brush EmfPlusObjectParser::ReadLinearGradient() {
  const uint32_t flags = reader_.ReadUInt32();
  const drawing::WrapMode wrapMode = ToWrapMode(reader_.ReadInt32());
  const RectangleF rectangle = reader_.ReadRectF();
  // The first colour is read in a statement of its own, because two reads among the arguments of
  // one call could happen in either order.
  const drawing::ArgbColor start = reader_.ReadArgbColor();
  drawing::LinearGradientBrushData brush(start, reader_.ReadArgbColor(), rectangle);
  brush.wrapMode = wrapMode;
  reader_.Skip(8);
  ReadGradientOptionalData(flags, brush);
  return brush;
}

std::optional<Brush> EmfPlusObjectParser::ReadPathGradient() {
  drawing::PathGradientBrushData brush;
  const uint32_t flags = reader_.ReadUInt32();
  brush.wrapMode = ToWrapMode(reader_.ReadInt32());
  brush.centerColor = reader_.ReadArgbColor();
  brush.centerPoint = reader_.ReadPointF();
  brush.surroundColors = ReadColors(reader_);
  // With the flag, a size and a stored path follow. Without it, there are plain boundary points.
  brush.boundaryPath = (flags & kHasPath) != 0 ? paths_.ReadSizedPath(reader_.ReadInt32())
                                               : paths_.ReadBoundaryPoints();
  ReadGradientOptionalData(flags, brush);
  // Tested after the optional data, so the reader stands behind the gradient in both cases.
  if (!brush.HasArea()) return {};
  return brush;
}

// One count serves both lists: with three preset colours there are 4 bytes of count, 12 of
// positions and 12 of colours. Preset colours win over blend factors where both are flagged.
void EmfPlusObjectParser::ReadGradientOptionalData(uint32_t flags,
                                                   drawing::GradientBrushData& brush) {
  if ((flags & kHasTransform) != 0) brush.transform = reader_.ReadXForm();
  if ((flags & (kHasPresetColors | kHasBlendFactors)) == 0) return;
  const int32_t count = reader_.ReadInt32();
  const std::vector<float> positions = reader_.ReadFloatArray(count);
  if ((flags & kHasPresetColors) == 0) {
    brush.blendPositions = positions;
    brush.blendFactors = reader_.ReadFloatArray(count);
    return;
  }
  // Positions and colours are stored as two lists, and are paired here by their order.
  for (const float position : positions) {
    brush.interpolationColors.push_back({reader_.ReadArgbColor(), position});
  }
}

EmfPlusPenObject EmfPlusObjectParser::ReadPen() {
  reader_.Skip(8);  // version and type
  auto pen = std::make_shared<drawing::Pen>();
  const uint32_t flags = reader_.ReadUInt32();
  const int32_t unit = reader_.ReadInt32();
  // The unit stands in front of the width and has to be known to convert it to pixels.
  pen->width = units_.ToPixels(unit, reader_.ReadSingle());
  pen->caps.capWidth = pen->width;
  // The matrix is read just to get past its bytes, which would otherwise be taken for the start
  // cap.
  if ((flags & kPenTransform) != 0) reader_.ReadXForm();  // pens are not turned
  if ((flags & kStartCap) != 0) scene::LineCapMapper::SetCap(*pen, reader_.ReadInt32(), true);
  if ((flags & kEndCap) != 0) scene::LineCapMapper::SetCap(*pen, reader_.ReadInt32(), false);
  if ((flags & kJoin) != 0) pen->lineJoin = static_cast<drawing::PenLineJoin>(reader_.ReadInt32());
  if ((flags & kMiterLimit) != 0) pen->miterLimit = reader_.ReadSingle();
  if ((flags & kLineStyle) != 0) {
    pen->SetDashStyle(static_cast<drawing::DashStyle>(reader_.ReadInt32()));
  }
  if ((flags & kDashedLineCap) != 0) {
    pen->dashCap = static_cast<drawing::DashCap>(reader_.ReadInt32());
  }
  if ((flags & kDashOffset) != 0) pen->dashOffset = reader_.ReadSingle();
  if ((flags & kDashedLine) != 0) {
    pen->SetDashPattern(reader_.ReadFloatArray(reader_.ReadInt32()));
  }
  if ((flags & kNonCenter) != 0) pen->alignment = reader_.ReadInt32();
  if ((flags & kCompoundLine) != 0) {
    pen->compoundArray = reader_.ReadFloatArray(reader_.ReadInt32());
  }
  bool hasAllCaps = true;
  // The &= evaluates its right side even when the value is already false, so the second cap is
  // still read. With && an arrow at the start would leave the end cap in front of the brush.
  if ((flags & kCustomStartCap) != 0) hasAllCaps &= ReadCustomLineCap(pen->caps.startCap);
  if ((flags & kCustomEndCap) != 0) hasAllCaps &= ReadCustomLineCap(pen->caps.endCap);
  pen->brush = ReadBrush();
  // A cap that could not be read does not stop the pen: it is marked, and DrawLines reports it
  // when the pen is used.
  return {std::move(pen), !hasAllCaps};
}

bool EmfPlusObjectParser::ReadCustomLineCap(drawing::LineCapDescriptor& cap) {
  enum Type { kDefault, kAdjustableArrow };
  const int64_t size = reader_.ReadInt32();
  // The size counts from behind itself: read at offset 40 with the value 60, it puts the end at
  // 104. The sum is made in 64 bits so that it cannot overflow.
  const int64_t end = reader_.Position() + size;
  reader_.Skip(4);  // version
  const int32_t type = reader_.ReadInt32();
  if (type == kDefault) {
    cap.customCap = std::make_shared<drawing::CustomLineCap>(ReadCustomLineCapData());
  } else if (type != kAdjustableArrow) {
    throw InvalidOperationException("There is no EMF+ line cap type " + std::to_string(type) + ".");
  }
  // Jumping to the end passes over an arrow's data and whatever ReadCustomLineCapData left unread,
  // so the next field starts in the right place.
  reader_.SetPosition(end);
  return type == kDefault;
}

drawing::CustomLineCap EmfPlusObjectParser::ReadCustomLineCapData() {
  constexpr uint32_t kFillPath = 1, kLinePath = 2;
  drawing::CustomLineCap cap;
  const uint32_t flags = reader_.ReadUInt32();
  reader_.Skip(4);  // base cap
  cap.baseInset = reader_.ReadSingle();
  reader_.Skip(16);  // how the path is stroked
  cap.widthScale = reader_.ReadSingle();
  reader_.Skip(16);  // hot spots
  if ((flags & kFillPath) != 0) cap.path = paths_.ReadSizedPath(reader_.ReadInt32());
  // With both flags, both paths are read and the line path replaces the fill path. The cap is then
  // not filled, as flags of 3 differ from kFillPath.
  if ((flags & kLinePath) != 0) cap.path = paths_.ReadSizedPath(reader_.ReadInt32());
  cap.isFilled = (flags & (kFillPath | kLinePath)) == kFillPath;
  return cap;
}

}  // namespace korvo::metafile
