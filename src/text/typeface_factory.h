#pragma once

#include <map>
#include <memory>

#include "common/path.h"
#include "common/text.h"
#include "raster/typeface.h"
#include "text/font.h"

namespace korvo::text {

struct TypefaceFactory {
  // A face, opened for drawing: the same typeface each time. Null where it has no outlines or its
  // file is gone.
  static std::shared_ptr<const raster::Typeface> GetTypeface(const FontFace& face);
};

struct TextPathBuilder {
  // The outline of each character of a text, by code point, in the font's size: the pen starts at
  // (0, 0) on the baseline, y grows downwards. Characters that the face lacks get the outline of
  // its default glyph.
  static std::map<char32_t, VectorPath> BuildGlyphOutlines(const Font& font, TextView text);
};

}  // namespace korvo::text
