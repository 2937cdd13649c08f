#pragma once

#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// Whether a computer may have drawn it: most pixels are like the next one, as a camera's hardly
// are.
bool MayBeDrawn(const GrayImage& image);

}  // namespace korvo::scanner
