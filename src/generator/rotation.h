#pragma once

#include "drawing/image.h"

namespace korvo::generator {

// The size of what holds the whole turned picture.
Size RotatedSize(Size size, float degrees);

// Turns clockwise. Quarter turns move pixels and change none; at other angles the corners stay
// transparent.
drawing::Bitmap RotateImage(drawing::Bitmap image, float degrees);

}  // namespace korvo::generator
