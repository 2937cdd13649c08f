#pragma once

#include <vector>

#include "scanner/shapes/region_finder.h"

namespace korvo::scanner {

// Finds where linear symbols may lie in an image, at any angle and several side by side.
namespace LinearRegionLocator {

// What may be a slanted symbol comes twice: first straight, then slanted, for those who read
// nothing in the first.
std::vector<BarPlace> Locate(const GrayImage& image);

}  // namespace LinearRegionLocator
}  // namespace korvo::scanner
