#pragma once

#include <vector>

#include "scanner/imaging/oriented_box.h"

// Finds where linear symbols may lie in an image, at any angle and several side by side.
namespace korvo::scanner::LinearRegionLocator {

// Boxes whose length runs along the bars. They hold the bars, but hardly the quiet zones.
std::vector<OrientedBox> Locate(const GrayImage& image);

}  // namespace korvo::scanner::LinearRegionLocator
