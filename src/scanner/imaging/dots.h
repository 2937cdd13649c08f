#pragma once

#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// Who turns a picture into black and white may scatter its greys as dots: those of coloured paper,
// and those at the edges of bars, which look frayed then. Modules of one pixel look like dots, too.
bool HasDots(const GrayImage& image);

// With greys instead of dots.
GrayImage MixDots(const GrayImage& image);

}  // namespace korvo::scanner
