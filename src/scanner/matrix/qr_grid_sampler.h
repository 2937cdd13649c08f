#pragma once

#include "scanner/imaging/gray_image.h"
#include "scanner/matrix/module_grid.h"

// Reads the modules that lie on a grid.
namespace korvo::scanner::QrGridSampler {

// The grey value of each module around its middle.
GrayImage SampleCentres(const ModuleGrid& grid, const GrayImage& image);

// What the modules are by their grey values, each judged by those around it: dark below 128, light
// from there on, and the further from it the plainer.
GrayImage Threshold(const GrayImage& centres);

// Both in one.
GrayImage SampleThresholded(const ModuleGrid& grid, const GrayImage& image);

// The grey values of a blurred picture as they would be without it, if each module shares this much
// of its grey with each neighbour.
GrayImage Sharpen(const GrayImage& centres, float shared);

}  // namespace korvo::scanner::QrGridSampler
