#pragma once

#include "scanner/imaging/gray_image.h"
#include "tests/support/gray_picture.h"

namespace korvo::scanner {

// What the judges draw, as the scanner's own code takes it.
inline GrayImage ToImage(const peers::GrayPicture& picture) {
  return {picture.pixels, picture.width};
}

}  // namespace korvo::scanner
