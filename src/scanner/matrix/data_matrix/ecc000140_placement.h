#pragma once

#include <cstdint>
#include <vector>

#include "scanner/imaging/gray_image.h"

// Where the bits of a Data Matrix ECC 000-140 symbol lie (ISO/IEC 16022:2000, annexes G and H).
namespace korvo::scanner {

namespace Ecc000140Placement {

// The place in the bit stream of every module inside the edges, for 7 to 47 modules a side; other
// sizes throw ArgumentOutOfRangeException.
IntImage GetMap(int side);

// The bits of such a region, of which dark modules are below 128.
std::vector<uint8_t> Unplace(const GrayImage& region);

}  // namespace Ecc000140Placement

namespace Ecc000140Randomizer {

// Each bit of a symbol is inverted where a fixed stream has a 1.
void Derandomize(std::vector<uint8_t>& bits);

}  // namespace Ecc000140Randomizer
}  // namespace korvo::scanner
