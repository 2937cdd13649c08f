#pragma once

#include "scanner/context/image_view.h"

namespace korvo::scanner {

// Black and white like a threshold, but each pixel is compared with those around it: blur leaves
// only ripples of the rings in the middle of an Aztec symbol, lighter than a threshold or darker
// all of them. What is no part of a patterned area as large as a small symbol is white.
GrayImage FindAztecRipples(const ImageView& view);

}  // namespace korvo::scanner
