#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "common/geometry.h"
#include "common/text.h"
#include "drawing/colors.h"
#include "metafile/playback/playback_context.h"
#include "metafile/playback/raster_layer.h"

namespace korvo::metafile {

// The same area with sizes that are not negative.
RectangleF Normalized(const RectangleF& rectangle);

// One text of a record.
struct TextRun {
  Text text = {};
  // Texts are typed in the order in which they are read. Glyphs stand in that in which they are
  // seen.
  bool isGlyphs = false;
  bool isRightToLeft = false;  // the line, whatever its letters do
  // How far the pen moves from each character (code point) to the next. Without them, the font
  // tells.
  std::optional<std::vector<PointF>> advances = {};
  int graphicsMode = 1;
  std::optional<RectangleF> clip = {};
  PointF reference = {};
  // Those of the record; in graphics mode 1 with the signs of the transform.
  SizeF scale = {1, 1};
};

// What the records of WMF and EMF files draw, with what is selected in the context's state. All
// coordinates are those of the records; rectangles may have negative sizes.
class PlaybackDevice {
 public:
  using Points = std::vector<PointF>;

  PlaybackDevice(const MetafileHeaderReader& header, FontProvider fonts) : context(header, fonts) {}
  virtual ~PlaybackDevice() = default;

  DeviceContextState& State() { return context.state; }

  // These three run from the direction of one point, seen from the middle of the box, to that of
  // the other.
  virtual void DrawArc(const RectangleF& box, PointF start, PointF end) = 0;
  virtual void DrawChord(const RectangleF& box, PointF start, PointF end) = 0;
  virtual void DrawPie(const RectangleF& box, PointF start, PointF end) = 0;
  virtual void DrawEllipse(const RectangleF& box) = 0;
  virtual void DrawRectangle(const RectangleF& rectangle) = 0;
  virtual void DrawRoundRect(const RectangleF& rectangle, SizeF corner) = 0;

  // From the current position, which whoever plays the record moves.
  virtual void LineTo(PointF end) = 0;
  virtual void DrawPolyline(Points points) = 0;
  virtual void DrawPolyBezier(Points points) = 0;
  virtual void DrawPolygon(Points points) = 0;
  virtual void DrawPolyPolyline(std::vector<Points> polylines) = 0;
  virtual void DrawPolyPolygon(std::vector<Points> polygons) = 0;

  // With the selected brush alone.
  virtual void FillRectangle(const RectangleF& rectangle) = 0;
  virtual void FillRectangle(const RectangleF& rectangle, drawing::ArgbColor color) = 0;
  // With the background colour, also where texts stand on no background.
  virtual void FillOpaqueRectangle(const RectangleF& rectangle) = 0;
  virtual void DrawRegion(std::span<const RectangleF> region, scene::SharedPen pen,
                          scene::SharedBrush brush) = 0;
  // Fills what lies inside the whole region, but no farther from its border than the thickness.
  virtual void FrameRegion(std::span<const RectangleF> region, SizeF thickness,
                           scene::SharedBrush brush) = 0;
  virtual void SetPixel(drawing::ArgbColor color, PointF point) = 0;

  virtual void DrawText(const TextRun& run) = 0;

  // The image is a whole file. Its `source` part goes into the target.
  virtual void DrawImage(scene::SharedBytes image, const RectangleF& source,
                         const RectangleF& target) = 0;
  // Combines it with what was drawn before.
  virtual void DrawImageRop(scene::SharedBytes image, RasterOperation operation,
                            const RectangleF& source, const RectangleF& target) = 0;

  // Does what a raster operation needs no image for, and tells what is left to do.
  enum class Blit { kDone, kIncomplete, kCopyImage, kCombineImage };
  Blit FillByOperation(RasterOperation operation, const RectangleF& target);

  PlaybackContext context;
};

}  // namespace korvo::metafile
