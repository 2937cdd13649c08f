#pragma once

#include <memory>

#include "metafile/playback/playback_device.h"

namespace korvo::metafile {

// Turns what is drawn into the nodes of a scene. Between the records that begin and end a path,
// lines and shapes go into the path instead.
class SceneDevice : public PlaybackDevice {
 public:
  using PlaybackDevice::PlaybackDevice;

  const std::shared_ptr<scene::ContainerNode>& GetScene() { return context.Scene(); }

  void DrawArc(const RectangleF& box, PointF start, PointF end) override;
  void DrawChord(const RectangleF& box, PointF start, PointF end) override;
  void DrawPie(const RectangleF& box, PointF start, PointF end) override;
  void DrawEllipse(const RectangleF& box) override;
  void DrawRectangle(const RectangleF& rectangle) override;
  void DrawRoundRect(const RectangleF& rectangle, SizeF corner) override;
  void LineTo(PointF end) override;
  void DrawPolyline(Points points) override;
  void DrawPolyBezier(Points points) override;
  void DrawPolygon(Points points) override;
  void DrawPolyPolyline(std::vector<Points> polylines) override;
  void DrawPolyPolygon(std::vector<Points> polygons) override;
  void FillRectangle(const RectangleF& rectangle) override;
  void FillRectangle(const RectangleF& rectangle, drawing::ArgbColor color) override;
  void FillOpaqueRectangle(const RectangleF& rectangle) override;
  void DrawRegion(std::span<const RectangleF> region, scene::SharedPen pen,
                  scene::SharedBrush brush) override;
  void FrameRegion(std::span<const RectangleF> region, SizeF thickness,
                   scene::SharedBrush brush) override;
  void SetPixel(drawing::ArgbColor color, PointF point) override;
  void DrawText(const TextRun& run) override;
  void DrawImage(scene::SharedBytes image, const RectangleF& source,
                 const RectangleF& target) override;
  void DrawImageRop(scene::SharedBytes image, RasterOperation operation, const RectangleF& source,
                    const RectangleF& target) override;

  // What only EMF records do.

  // Draws a line from the current position to the arc, and leaves it at the arc's end.
  void ArcTo(const RectangleF& box, PointF start, PointF end);
  // `transform` goes from the coordinates of `source` to the image's pixels.
  void DrawImageTransformed(const AffineMatrix& transform, scene::SharedBytes image,
                            const RectangleF& source, const RectangleF& target);
  // These end the finished path, as far as there is one and something to draw it with.
  void FillPath();
  void StrokePath();
  void StrokeAndFillPath();
  void SelectClipPath(RegionMode mode);
  void AddNode(std::shared_ptr<scene::SceneNode> node) { context.AddNode(std::move(node)); }

 private:
  void DrawLines(VectorPath path);  // pen alone
  void DrawShape(VectorPath path);  // pen and brush
  // The drawing mode of the state (its rop2) counts for lines and shapes, not for other areas.
  void EmitByMode(VectorPath path, scene::SharedPen pen, scene::SharedBrush brush);
  void Emit(VectorPath path, scene::SharedPen pen, scene::SharedBrush brush);
  void EmitCompletedPath(scene::SharedPen pen, scene::SharedBrush brush, bool close);
};

}  // namespace korvo::metafile
