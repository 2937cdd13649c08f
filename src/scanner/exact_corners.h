#pragma once

#include "scanner/context/decode_result.h"
#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// Moves the corners of a symbol to where its sides meet in the image. Readers know them to half a
// module or so, which is 30 pixels where modules have 60.
void MoveCornersToEdges(const GrayImage& image, DecodeResult& result);

}  // namespace korvo::scanner
