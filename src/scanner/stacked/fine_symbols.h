#pragma once

#include <vector>

#include "scanner/imaging/bit_image.h"

namespace korvo::scanner {

// Where upright MicroPDF417 and compact PDF417 symbols may stand whose modules are hardly more than
// a pixel: boxes full of short changes, with paper around them and a bar at each end. They are so
// small that they stand out nowhere else.
std::vector<Rectangle> FindFineSymbols(BitImage dark);

}  // namespace korvo::scanner
