#pragma once

#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// Who turns a picture into black and white may scatter its greys as dots: those of coloured paper,
// and those at the edges of bars, which look frayed then. Modules of one pixel look like dots, too.
bool HasDots(const GrayImage& image);

// With greys instead of dots, which is what most symbols need. Mixed little, each pixel still
// weighs more than all around it: the dots may be modules.
enum class Mix { kWell, kLittle };
GrayImage MixDots(const GrayImage& image, Mix mix);

}  // namespace korvo::scanner
