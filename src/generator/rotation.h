#pragma once

#include "drawing/image.h"

namespace korvo::generator {

// The size of what holds the whole turned picture. `stretch` pixels of a column are as long on
// paper as one of a row.
Size RotatedSize(Size size, float degrees, float stretch = 1);

// Turns clockwise, as one sees it on paper. Quarter turns move pixels and change none, but exchange
// the resolutions; at other angles the corners stay transparent.
drawing::Bitmap RotateImage(drawing::Bitmap image, float degrees);

}  // namespace korvo::generator
