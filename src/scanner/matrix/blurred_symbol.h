#pragma once

#include "scanner/imaging/gray_image.h"
#include "scanner/matrix/module_grid.h"

// Symbols whose modules are too small or too blurred to be judged one by one. They are drawn as a
// camera would show them, and what makes the drawing most like the picture is taken for true. That
// takes some hundred times as long as GridSampler does.
namespace korvo::scanner::BlurredSymbol {

// Moves the grid to where a drawing of `pattern` fits. Modules of the pattern may be unknown, as
// those for ModuleGrid::Fit. Returns how much of the contrast there the drawing explains, up to 1.
float FitGrid(ModuleGrid& grid, const GrayImage& image, const GrayImage& pattern);

// Finds all modules at once: dark below 128, light from there on, and the further from it the
// plainer. `fixed` holds what every such symbol has in the same place.
GrayImage FitModules(const ModuleGrid& grid, const GrayImage& image, const GrayImage& fixed);

}  // namespace korvo::scanner::BlurredSymbol
