#pragma once

#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// Whether an image shows nothing but the noise of a camera, as where something covers its lens, or
// nothing at all: readers would look for symbols in every speck. What is too faint to be seen here
// may still show in a smaller copy, which has less noise. A small picture never is, unless it is
// such a copy: one symbol may fill it.
bool IsPlainNoise(const GrayImage& image, bool isCopy = false);

}  // namespace korvo::scanner
