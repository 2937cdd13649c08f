#pragma once

#include "scanner/imaging/gray_image.h"
#include "scanner/matrix/module_grid.h"

// Reads the modules that lie on a grid.
namespace korvo::scanner::QrGridSampler {

// The grey value of each module around its middle.
GrayImage SampleCentres(const ModuleGrid& grid, const GrayImage& image);

// What the modules are by their grey values, each judged by those around it: dark below 128, light
// from there on, and the further from it the plainer. In a blurred picture each shares some of its
// grey with its neighbours; the finder patterns tell how much.
GrayImage SampleThresholded(const GrayImage& centres, bool isBlurred = false);

}  // namespace korvo::scanner::QrGridSampler
