/*
 * Holds what the records of a playback set and turns it into brushes, pens, fonts, clip regions
 * and text matrices. Selecting an object keeps only its description; GetPen and GetFont make the
 * drawing object when it is first needed, and GetBrush makes a new one when its key changes.
 * Record coordinates reach device units through the transform of the mapping. Texts are placed in
 * two steps, TextMatrix for the whole and GlyphMatrix for a glyph, which divide the mirroring
 * between them.
 */
#include "metafile/playback/device_context_state.h"

#include <cmath>
#include <string>
#include <utility>

#include "text/code_points.h"

namespace korvo::metafile {
namespace {

float Sign(float value) { return static_cast<float>((value > 0) - (value < 0)); }

}  // namespace

FillMode PolyFillModes::ToFillMode(int polyFillMode) {
  if (polyFillMode == 1) return FillMode::kAlternate;
  if (polyFillMode == 2) return FillMode::kWinding;
  throw InvalidOperationException("There is no polygon fill mode " + std::to_string(polyFillMode) +
                                  ".");
}

// The order of the members counts: pathBracket is made from *mapping, so mapping must stay
// declared before it.
DeviceContextState::DeviceContextState(const GdiObjectTable& objects,
                                       const MetafileHeaderReader& header, FontProvider fonts)
    : mapping(header.GetFrameTransform()),
      clip(header.BoundsF()),
      pathBracket(*mapping),
      objects_(objects),
      header_(header) {
  brush = std::make_shared<SolidBrushObject>(backgroundColour);
  logPen = std::make_shared<LogPenObject>();
  logFont = std::make_shared<LogFontObject>(fonts);
}

// *this is cut down to its DeviceContextValues, which include the selected objects and the pen and
// font made from them.
SavedDeviceState DeviceContextState::Save() const {
  return {*this, clip.Save(), mapping->Save(), pathBracket.Save()};
}

// The made brush is not part of the state and needs no reset, since GetBrush compares its key with
// the restored values.
void DeviceContextState::Restore(const SavedDeviceState& saved) {
  static_cast<DeviceContextValues&>(*this) = saved;
  clip.Restore(saved.clip);
  mapping->Restore(saved.mapping);
  pathBracket.Restore(saved.pathBracket);
}

void DeviceContextState::SelectObject(uint32_t handle) {
  const std::shared_ptr<GdiObject> object = objects_.Find(handle);
  if (auto selectedBrush = std::dynamic_pointer_cast<LogBrushObject>(object)) {
    brush = std::move(selectedBrush);
  } else if (auto selectedPen = std::dynamic_pointer_cast<LogPenObject>(object)) {
    logPen = std::move(selectedPen);
    // Made from the old selection; null lets GetPen make the next one.
    pen = nullptr;
  } else if (auto selectedFont = std::dynamic_pointer_cast<LogFontObject>(object)) {
    logFont = std::move(selectedFont);
    font = nullptr;
  }
}

void DeviceContextState::SetRop2(int mode) {
  if (mode != rop2) pen = nullptr;
  rop2 = mode;
}

scene::SharedBrush DeviceContextState::GetBrush() const {
  // The background is compared as it is drawn, so a switch between opaque and transparent also
  // makes a new brush.
  const BrushKey key = {brush, GetEffectiveBackground(), textColour, GetTransform()};
  if (key != brushKey_) {
    madeBrush_ = brush->CreateBrush(*this);
    brushKey_ = key;
  }
  return madeBrush_;
}

scene::SharedBrush DeviceContextState::GetBrushData(uint32_t handle) const {
  const auto object = std::dynamic_pointer_cast<LogBrushObject>(objects_.Find(handle));
  if (!object) {
    throw InvalidOperationException("The object " + std::to_string(handle) + " is no brush.");
  }
  return object->CreateBrush(*this);
}

scene::SharedPen DeviceContextState::GetPen() {
  if (rop2 == kNoPen) return nullptr;
  // A pen that draws nothing is null as well and counts as not yet made, so CreatePen is asked
  // again on the next call.
  if (!pen) pen = logPen->CreatePen(GetEffectiveBackground());
  return pen;
}

const scene::SharedFont& DeviceContextState::GetFont() {
  if (!font) font = logFont->CreateFont();
  return font;
}

drawing::ArgbColor DeviceContextState::GetEffectiveBackground() const {
  // Transparent mode clears the top byte: 0xFFFFFFFF becomes 0x00FFFFFF.
  return backgroundMode == kTransparent ? backgroundColour.argb & 0x00FFFFFF : backgroundColour;
}

ArcDirection DeviceContextState::GetArcDirectionCode() const {
  // A WMF mapping with m11 = 1 and m22 = -1 has the determinant -1. It reverses the sense of an
  // arc, so the arc must be clockwise in the records to run counter-clockwise on the page.
  const bool clockwise =
      header_.IsEmf() ? arcDirection == kClockwise : GetTransform().GetDeterminant() < 0;
  return clockwise ? ArcDirection::kClockwise : ArcDirection::kCounterClockwise;
}

bool DeviceContextState::IsMirrored() const { return GetXSign() < 0 || GetYSign() < 0; }
float DeviceContextState::GetXSign() const { return Sign(GetTransform().m11); }
float DeviceContextState::GetYSign() const { return Sign(GetTransform().m22); }

AffineMatrix DeviceContextState::GetPatternTransform() const {
  const AffineMatrix transform = GetTransform();
  if (!IsInvertible(transform)) return {};  // nothing is drawn under it
  AffineMatrix pattern = transform.Invert();
  // Acts before the inverse: at 192 dots per inch a pattern pixel first becomes two device units
  // wide, and the inverse then takes these to record coordinates.
  pattern.ScalePrepend(header_.GetDpiX() / 96, header_.GetDpiY() / 96);
  return pattern;
}

// Transformed before it becomes a region, which ends where device units are still in sight.
drawing::PolygonRegion DeviceContextState::ToDeviceRegion(const RectangleF& rectangle) const {
  VectorPath path = VectorPath::FromRectangle(rectangle);
  path.Transform(GetTransform());
  return drawing::PolygonRegion(path);
}

void DeviceContextState::IntersectClipRect(const RectangleF& rectangle) {
  clip.Combine(ToDeviceRegion(rectangle), RegionMode::kAnd);
}

void DeviceContextState::ExcludeClipRect(const RectangleF& rectangle) {
  clip.Combine(ToDeviceRegion(rectangle), RegionMode::kDiff);
}

void DeviceContextState::OffsetClip(SizeF offset) {
  const AffineMatrix m = GetTransform();
  // An offset is a distance, so the translation of the transform stays out: with m11 = 0.5 and no
  // rotation, a width of 10 moves the clip by 5.
  clip.Offset(
      {offset.width * m.m11 + offset.height * m.m21, offset.width * m.m12 + offset.height * m.m22});
}

void DeviceContextState::SelectClipPath(const VectorPath& path, RegionMode mode) {
  clip.Combine(drawing::PolygonRegion(path), mode);
}

SizeF DeviceContextState::MeasureText(TextView text, const text::Font& with) {
  // The height is that of the selected font, even where another one gives the width.
  const text::FontMeasurer& line = GetFont()->GetMeasurer();
  const int extra = charExtra * text::CodePoints::Count(text);
  return {with.MeasureString(text) * logFont->GetWidthScale(*GetFont()) + static_cast<float>(extra),
          line.Ascent() + line.Descent()};
}

PointF DeviceContextState::PlaceText(PointF reference, SizeF advance) {
  constexpr int kUpdatePosition = 1;
  if ((textAlign & kUpdatePosition) == 0) return reference;
  // Returns the old position: from (10, 20), an advance of (30, 0) puts this text at (10, 20) and
  // leaves (40, 20) for the next.
  return std::exchange(currentPosition, currentPosition + advance);
}

SizeF DeviceContextState::AlignmentOffset(float width) {
  constexpr int kHorizontal = 6, kRight = 2, kCenter = 6;
  constexpr int kVertical = 0x18, kTop = 0, kBottom = 8;
  const text::FontMeasurer& line = GetFont()->GetMeasurer();
  SizeF offset;
  // Whole fields are compared, since centre, 6, contains the bit of right, 2. A vertical field of
  // 0x18 matches neither test below and leaves the reference point on the baseline.
  if ((textAlign & kHorizontal) == kRight) offset.width = -width;
  if ((textAlign & kHorizontal) == kCenter) offset.width = -width / 2;
  if ((textAlign & kVertical) == kTop) offset.height = line.Ascent();
  if ((textAlign & kVertical) == kBottom) offset.height = -line.Descent();
  return offset;
}

AffineMatrix DeviceContextState::TextMatrix(int graphicsMode, PointF reference, float width,
                                            SizeF scale) {
  const AffineMatrix transform = GetTransform();
  const PointF start = reference + AlignmentOffset(width);
  const PointF pivot = transform.TransformPoint(reference);
  AffineMatrix matrix = transform;
  matrix.TranslatePrepend(start.x, start.y);
  // Moves the reference point to the origin, so that mirroring and rotation act about it and not
  // about the start of the baseline.
  matrix.Translate(-pivot.x, -pivot.y, MatrixOrder::kAppend);
  if (graphicsMode == 1 && IsMirrored()) {
    matrix.Scale(Sign(scale.width), Sign(scale.height), MatrixOrder::kAppend);
  }
  // The escapement counts tenths of a degree: 900 gives a rotation by -90.
  matrix.Rotate(static_cast<float>(-logFont->Escapement()) / 10, MatrixOrder::kAppend);
  matrix.Translate(pivot.x, pivot.y, MatrixOrder::kAppend);
  return matrix;
}

AffineMatrix DeviceContextState::GlyphMatrix(int graphicsMode, PointF offset, SizeF scale) {
  AffineMatrix matrix;
  matrix.ScalePrepend(logFont->GetWidthScale(*GetFont()), 1);
  if (graphicsMode == 1) {
    const bool mirrored = IsMirrored();
    // Under a mirroring map TextMatrix has applied the signs to the whole text, so only the ratio
    // is left: a scale of (2, 3) stretches the glyph to 1.5 times its width. Otherwise the signs
    // belong here, and (-2, 3) gives -1.5.
    matrix.Scale((mirrored ? 1 : Sign(scale.width)) * std::abs(scale.height / scale.width),
                 mirrored ? 1 : Sign(scale.height), MatrixOrder::kAppend);
  }
  // Comes last, so that the offset itself is not scaled.
  matrix.Translate(offset.x, offset.y, MatrixOrder::kAppend);
  return matrix;
}

}  // namespace korvo::metafile
