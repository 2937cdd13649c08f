#pragma once

#include <memory>

#include "common/text.h"
#include "raster/typeface.h"

namespace korvo::text {

// The installed face for a name that may hold words of style, "Korvo Sans Light Italic", and
// FontStyle bits.
std::shared_ptr<const raster::Typeface> TypefaceFromStyledName(TextView familyName, int style);

}  // namespace korvo::text
