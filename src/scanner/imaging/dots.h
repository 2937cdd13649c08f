#pragma once

#include <optional>

#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// Who turns a picture into black and white may scatter its greys as dots: those of coloured paper,
// and those at the edges of bars, which look frayed then. The image with greys instead of dots, if
// there are many.
std::optional<GrayImage> WithoutDots(const GrayImage& image);

}  // namespace korvo::scanner
