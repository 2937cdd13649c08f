#pragma once

#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// The darkest and the lightest pixel of the square window around every pixel, clipped to the
// image. The window's side is odd; an even one counts as the next odd one.
struct MinMaxFilter {
  MinMaxFilter(const GrayImage& image, int window);

  GrayImage minimum, maximum;
};

}  // namespace korvo::scanner
