/*
 * Answers the calls of a player by growing one box. Most calls need only the box or the points
 * that they are given, and only arcs, regions and texts take more work. The transform, the pen and
 * the current position are those of the state at the time of the call, so the bounds depend on the
 * order of the calls and are final only after the last record.
 */
#pragma once

#include <optional>

#include "metafile/playback/playback_device.h"

namespace korvo::metafile {

// Draws nothing, but measures what would be drawn, in device units. The selected pen widens all
// but texts.
class BoundsDevice : public PlaybackDevice {
 public:
  using PlaybackDevice::PlaybackDevice;

  // Nothing where nothing was drawn.
  const std::optional<RectangleF>& Bounds() const { return bounds_; }

  // An arc may touch only some sides of its box, so these three are measured from their real
  // paths.
  void DrawArc(const RectangleF& box, PointF start, PointF end) override;
  void DrawChord(const RectangleF& box, PointF start, PointF end) override;
  void DrawPie(const RectangleF& box, PointF start, PointF end) override;
  // An ellipse touches all four sides, so its box is exact.
  void DrawEllipse(const RectangleF& box) override { AddRect(box); }
  void DrawRectangle(const RectangleF& rectangle) override { AddRect(rectangle); }
  // Rounding takes away only the corners and leaves the bounds alone, whatever the corner size.
  void DrawRoundRect(const RectangleF& rectangle, SizeF) override { AddRect(rectangle); }

  void LineTo(PointF end) override { AddPoints({State().currentPosition, end}); }
  void DrawPolyline(Points points) override { AddPoints(points); }
  // The control points count too. A Bézier curve stays within the hull of its points, so the box
  // may be too large for it but not too small.
  void DrawPolyBezier(Points points) override { AddPoints(points); }
  void DrawPolygon(Points points) override { AddPoints(points); }
  void DrawPolyPolyline(std::vector<Points> polylines) override { AddPointArrays(polylines); }
  void DrawPolyPolygon(std::vector<Points> polygons) override { AddPointArrays(polygons); }

  void FillRectangle(const RectangleF& rectangle) override { AddRect(rectangle); }
  void FillRectangle(const RectangleF& rectangle, drawing::ArgbColor) override {
    AddRect(rectangle);
  }
  void FillOpaqueRectangle(const RectangleF& rectangle) override { AddRect(rectangle); }
  // The pen and the brush passed here are ignored; the rectangles are widened by the selected pen
  // like other shapes.
  void DrawRegion(std::span<const RectangleF> region, scene::SharedPen,
                  scene::SharedBrush) override;
  // The whole region counts, however thin its frame is.
  void FrameRegion(std::span<const RectangleF> region, SizeF, scene::SharedBrush) override {
    DrawRegion(region, nullptr, nullptr);
  }
  // A pixel covers one logical unit to the right of and below its point, and is transformed like
  // any rectangle.
  void SetPixel(drawing::ArgbColor, PointF point) override { AddRect({point.x, point.y, 1, 1}); }

  void DrawText(const TextRun& run) override;
  // Only the target matters: neither the image nor the part taken from it changes where it lands.
  void DrawImage(scene::SharedBytes, const RectangleF&, const RectangleF& target) override {
    AddRect(target);
  }
  void DrawImageRop(scene::SharedBytes, RasterOperation, const RectangleF&,
                    const RectangleF& target) override {
    AddRect(target);
  }

 private:
  void AddArc(const VectorPath& path);
  void AddRect(const RectangleF& rectangle);
  void AddPointArrays(const std::vector<Points>& arrays);
  void AddPoints(Points points);  // widened by the pen
  // `halfWidth` is in device units, and 0 adds nothing.
  void Add(const AffineMatrix& transform, Points points, float halfWidth);

  // Written by Add alone, and only ever replaced by a box that holds the former one.
  std::optional<RectangleF> bounds_;
};

}  // namespace korvo::metafile
