#pragma once

#include <cstdint>
#include <memory>

#include "common/geometry.h"
#include "common/matrix.h"
#include "common/path.h"
#include "common/text.h"
#include "drawing/colors.h"
#include "metafile/playback/clip_state.h"
#include "metafile/playback/gdi_objects.h"
#include "metafile/playback/mapping_mode.h"
#include "metafile/playback/metafile_header.h"
#include "metafile/playback/path_bracket.h"
#include "scene/nodes.h"

namespace korvo::metafile {

// Polygon fill modes 1 (alternate) and 2 (winding) as a path has them; others throw
// InvalidOperationException.
struct PolyFillModes {
  static FillMode ToFillMode(int polyFillMode);
};

// What records set directly and a saved state keeps. Modes and flags are those of [MS-EMF].
struct DeviceContextValues {
  drawing::ArgbColor backgroundColour = drawing::colors::kWhite;
  drawing::ArgbColor textColour = drawing::colors::kBlack;
  int backgroundMode = 2;
  int rop2 = 13;
  int charExtra = 0;  // space added to each character of a text without advances
  int polyFillMode = 1;
  int textAlign = 0;
  PointF currentPosition;

 protected:
  std::shared_ptr<const LogBrushObject> brush;
  std::shared_ptr<const LogPenObject> logPen;
  std::shared_ptr<const LogFontObject> logFont;
  // Made from the two when they are first needed.
  scene::SharedPen pen;
  scene::SharedFont font;
};

struct SavedDeviceState : DeviceContextValues {
  ClipSnapshot clip;
  MappingSnapshot mapping;
  PathBracketSnapshot pathBracket;
};

// The GDI device context of one playback: what its records change, and what they draw with.
class DeviceContextState : public DeviceContextValues {
 public:
  static constexpr int kTransparent = 1, kOpaque = 2;          // backgroundMode
  static constexpr int kNoPen = 11;                            // rop2
  static constexpr int kCounterClockwise = 1, kClockwise = 2;  // arcDirection

  // Both must outlive the state.
  DeviceContextState(const GdiObjectTable& objects, const MetafileHeaderReader& header,
                     FontProvider fonts);
  DeviceContextState(const DeviceContextState&) = delete;
  DeviceContextState& operator=(const DeviceContextState&) = delete;

  SavedDeviceState Save() const;
  void Restore(const SavedDeviceState& saved);

  // A handle without an object, and objects other than brushes, pens and fonts change nothing.
  void SelectObject(uint32_t handle);
  void SetRop2(int mode);

  // What the selected objects draw with; null where they draw nothing.
  scene::SharedBrush GetBrush() const;
  scene::SharedPen GetPen();
  // The brush of any handle; InvalidOperationException where that is no brush.
  scene::SharedBrush GetBrushData(uint32_t handle) const;
  const scene::SharedFont& GetFont();
  const LogFontObject& GetLogFont() const { return *logFont; }

  // Without opacity in transparent mode.
  drawing::ArgbColor GetEffectiveBackground() const;
  // In the coordinates of the records. Arcs of a WMF run counter-clockwise on the page, however
  // the mapping turns them.
  ArcDirection GetArcDirectionCode() const;

  AffineMatrix GetTransform() const { return mapping->GetTransform(); }
  bool IsMirrored() const;
  float GetXSign() const;  // -1, 0 or 1
  float GetYSign() const;
  // From the pixels of a pattern to the coordinates of the records.
  AffineMatrix GetPatternTransform() const;

  void IntersectClipRect(const RectangleF& rectangle);
  void ExcludeClipRect(const RectangleF& rectangle);
  void OffsetClip(SizeF offset);
  void SelectClipPath(const VectorPath& path, RegionMode mode);  // in device units

  // Of a text without advances of its own. Characters that the selected font lacks are drawn with
  // another one.
  SizeF MeasureText(TextView text) { return MeasureText(text, *GetFont()); }
  SizeF MeasureText(TextView text, const text::Font& font);
  // Where a text stands: at the point of its record or, where the alignment says so, at the current
  // position, which it moves.
  PointF PlaceText(PointF reference, SizeF advance);
  // From a text's reference point to where its baseline begins.
  SizeF AlignmentOffset(float width);
  // Places a text at its reference point. In graphics mode 1 letters stand upright however the
  // mapping mirrors them; the scales are those of the record.
  AffineMatrix TextMatrix(int graphicsMode, PointF reference, float width, SizeF scale);
  // Places one glyph in its text.
  AffineMatrix GlyphMatrix(int graphicsMode, PointF offset, SizeF scale);

  const std::unique_ptr<MappingMode> mapping;
  ClipState clip;
  PathBracketBuilder pathBracket;
  int arcDirection = kCounterClockwise;  // not saved

 private:
  drawing::PolygonRegion ToDeviceRegion(const RectangleF& rectangle) const;

  const GdiObjectTable& objects_;
  const MetafileHeaderReader& header_;

  // Shapes share the brush as long as nothing changes that it depends on.
  struct BrushKey {
    std::shared_ptr<const LogBrushObject> object;
    drawing::ArgbColor background, text;
    AffineMatrix transform;
    bool operator==(const BrushKey&) const = default;
  };
  mutable BrushKey brushKey_;
  mutable scene::SharedBrush madeBrush_;
};

}  // namespace korvo::metafile
