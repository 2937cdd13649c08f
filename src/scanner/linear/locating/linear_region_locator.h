#pragma once

#include <vector>

#include "scanner/shapes/oriented_box.h"

namespace korvo::scanner {

// A box whose length runs along the bars. It holds the bars, but hardly the quiet zones.
struct BarPlace : OrientedBox {
  double share = 1;  // of all change in the grey that is across the bars; noise has half of it
  // How much further along it lies for each pixel across; its own positions along are those at 0
  // across. A camera that looks from aside, and pixels that are not square, slant symbols.
  double slant = 0;

  Point Middle() const;
};

// Finds where linear symbols may lie in an image, at any angle and several side by side.
namespace LinearRegionLocator {

// What may be a slanted symbol comes twice: first straight, then slanted, for those who read
// nothing in the first.
std::vector<BarPlace> Locate(const GrayImage& image);

}  // namespace LinearRegionLocator
}  // namespace korvo::scanner
