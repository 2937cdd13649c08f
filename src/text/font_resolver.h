#pragma once

#include <memory>

#include "common/text.h"
#include "raster/typeface.h"
#include "text/font.h"

namespace korvo::text {

// Finds what a text is drawn with.
class FontResolver {
 public:
  // The font's own face, or one that looks like it where that has no outlines. Throws
  // InvalidOperationException on a machine without any usable font.
  static std::shared_ptr<const raster::Typeface> GetTypeface(const Font& font);
  // For a character that the font lacks; null where no installed face has it.
  static std::shared_ptr<const raster::Typeface> GetTypefaceWith(char32_t codePoint,
                                                                 const Font& font);

  // The installed face for a family name and FontStyle bits, else one of the default family; null
  // where there is neither.
  static std::shared_ptr<const raster::Typeface> CreateTypeface(TextView familyName, int style);
};

}  // namespace korvo::text
