#pragma once

#include "tests/support/gray_picture.h"

// Pages without a symbol, to put one on or to measure on. They are the same each time.
namespace korvo::peers {

// Lines of strokes, words apart, as printed text looks to a reader.
GrayPicture TextPage(int width, int height);
// Soft shapes of all sizes with a little noise.
GrayPicture PhotoPage(int width, int height);
// A shade printed in dots on a grid of `pitch` pixels.
GrayPicture HalftonePage(int width, int height, int pitch = 6);
// Thin diagonal lines.
GrayPicture HatchingPage(int width, int height, int pitch = 8);

}  // namespace korvo::peers
