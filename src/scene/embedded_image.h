#pragma once

#include <cstdint>
#include <span>

#include "drawing/image.h"

namespace korvo::scene {

// Checks what an image that a metafile holds says of its size, and pays its pixels from the
// thread's budget, before it is decoded.
void PayForEmbeddedImage(std::span<const uint8_t> file);

drawing::Bitmap DecodeEmbeddedImage(std::span<const uint8_t> file);

}  // namespace korvo::scene
