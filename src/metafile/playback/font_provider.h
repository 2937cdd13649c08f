#pragma once

#include <memory>

#include "common/text.h"
#include "text/font_face.h"

namespace korvo::metafile {

// Where a playback finds the face of a family in a style (FontStyle bits). Null where there is
// none.
using FontProvider = std::shared_ptr<const text::FontFace> (*)(TextView familyName, int style);

// Among the installed fonts.
std::shared_ptr<const text::FontFace> FindInstalledFont(TextView familyName, int style);

// The same face whatever the name: for a playback that only measures.
std::shared_ptr<const text::FontFace> DefaultFontFamily(TextView familyName, int style);

}  // namespace korvo::metafile
