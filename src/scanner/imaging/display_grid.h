#pragma once

#include <optional>

#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// A display has a dark grid between its pixels, and a camera may see it: lines across the whole
// image that cross all bars. The image without them, if there are any.
std::optional<GrayImage> WithoutDisplayGrid(const GrayImage& image);

}  // namespace korvo::scanner
