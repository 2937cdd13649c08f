#pragma once

#include <cstdint>
#include <vector>

#include "scanner/imaging/gray_image.h"

namespace korvo::scanner {

// The lightest pixel of each row and of each column: what is darker there than in those around it
// lies on the whole line, whatever is printed on the page.
struct LightestLines {
  std::vector<uint8_t> rows, columns;
};

LightestLines FindLightest(const GrayImage& image);

}  // namespace korvo::scanner
