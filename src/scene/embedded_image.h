#pragma once

#include <cstdint>
#include <span>

#include "drawing/image.h"

namespace korvo::scene {

// Decodes an image that a metafile holds, and pays its pixels from the thread's budget. Size and
// length are checked before anything is decoded.
drawing::Bitmap DecodeEmbeddedImage(std::span<const uint8_t> file);

}  // namespace korvo::scene
