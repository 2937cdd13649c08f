#pragma once

#include "common/geometry.h"
#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/perspective.h"

namespace korvo::scanner {

// The modules of an upright symbol that a computer drew in this rectangle of pixels, `side` in a
// row, none smaller than a pixel: dark from 0, light up to 255.
//
// Where modules are hardly larger than pixels, no place tells one of them alone: each pixel has the
// mean of what it covers, or some modules are a pixel wider than others. But nothing else is in the
// picture, so that it can be undone.
GrayImage UnmixModules(const GrayImage& image, const Rectangle& pixels, int side);

// The same modules after so many quarter turns anticlockwise.
GrayImage TurnBack(const GrayImage& modules, int quarters);
// Where its corners are before it is turned.
PointQuad CornersOf(const Rectangle& pixels, int quarters);

}  // namespace korvo::scanner
