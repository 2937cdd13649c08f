#pragma once

#include "drawing/brushes.h"
#include "raster/canvas.h"

namespace korvo::drawing {

// Draws a path gradient into a small picture, which is stretched over the path's bounds.
raster::Paint CreatePathGradientPaint(const PathGradientBrushData& brush);

}  // namespace korvo::drawing
