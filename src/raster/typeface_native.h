#pragma once

// For the sources of raster/ only: it shows cairo.

#include <cairo.h>

#include "raster/typeface.h"

namespace korvo::raster {

// The face for cairo to draw with, its strokes thickened for synthetic bold. The typeface owns it;
// null where the file can no longer be opened. Glyph indexes are those of Typeface::GlyphOf.
cairo_font_face_t* CairoFace(const Typeface& typeface, bool embolden);

}  // namespace korvo::raster
