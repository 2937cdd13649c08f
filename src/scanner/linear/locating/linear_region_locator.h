#pragma once

#include <vector>

#include "scanner/context/image_view.h"
#include "scanner/shapes/region_finder.h"

namespace korvo::scanner {

// Nobody reads lower bars, in pixels.
inline constexpr double kLeastBarHeight = 4;  // by camera

// Finds where linear symbols may lie in an image, at any angle and several side by side.
namespace LinearRegionLocator {

// The least symbols have three bars, one of them perhaps at the place's edge. Textures have fewer.
inline constexpr int kFewestChanges = 5;  // by photographs

// Those where light and dark follow each other at least so often. What may be a slanted symbol
// comes twice: first straight, then slanted, for those who read nothing in the first.
std::vector<BarPlace> Locate(const ImageView& view, int fewestChanges = kFewestChanges);
// The same in a part of the image whose bars run about as the box does.
std::vector<BarPlace> LocateWithin(const GrayImage& image, const OrientedBox& box);

// How often light and dark follow each other on a line across a place, on the line of several where
// they do most; `enough` end the search.
int CountChanges(const GrayImage& image, const BarPlace& place, int enough = 9);

// The parts of a place that hold nothing but bars, the smallest first: without the edges of a label
// beside them, and without texts and edges above and below. None where that is the place itself, or
// hardly anything.
std::vector<BarPlace> FindCores(const GrayImage& image, const BarPlace& place);

}  // namespace LinearRegionLocator
}  // namespace korvo::scanner
