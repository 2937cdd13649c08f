#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "drawing/image.h"
#include "scene/nodes.h"

namespace korvo::scene {

// Checks what an image that a metafile holds says of its size, and pays its pixels from the
// thread's budget, before it is decoded.
void PayForEmbeddedImage(std::span<const uint8_t> file);
void PayForPixels(int64_t pixels);

drawing::Bitmap DecodeEmbeddedImage(std::span<const uint8_t> file);

// An image in the place and of the size that its file tells, in pixels.
std::shared_ptr<ImageNode> MakeImageNode(SharedBytes file);

}  // namespace korvo::scene
