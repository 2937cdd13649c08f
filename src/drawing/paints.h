#pragma once

#include <memory>

#include "drawing/brushes.h"
#include "raster/canvas.h"

// Turns brushes and pens into what a canvas paints with.
namespace korvo::drawing {

struct BrushPaintFactory {
  static raster::Paint CreatePaint(const Brush& brush);
};

struct PenPaint {
  raster::Paint paint;
  raster::Stroke stroke;
};

struct PenPaintFactory {
  static PenPaint CreatePaint(const Pen& pen);
  // Without the paint. Both ends of a line look like its start cap.
  static raster::Stroke CreateStroke(const Pen& pen);
};

// The 8 x 8 tiles of hatch brushes, shared by all threads.
struct HatchBitmapCache {
  static std::shared_ptr<const raster::Pixels> GetHatchImage(const HatchBrushData& brush);
};

}  // namespace korvo::drawing
