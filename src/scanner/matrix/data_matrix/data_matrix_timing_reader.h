#pragma once

#include <vector>

#include "scanner/imaging/gray_image.h"
#include "scanner/matrix/data_matrix/data_matrix_finder.h"
#include "scanner/matrix/module_grid.h"

namespace korvo::scanner {

// Finds the edges of alternating modules that face the solid ones, and counts these modules.
namespace DataMatrixTimingReader {

// The grids that a symbol may have, the most likely one first; none without such edges. `binary` is
// the image in black and white.
std::vector<ModuleGrid> FindGrids(const GrayImage& image, const GrayImage& binary,
                                  const DataMatrixFinderL& finder);

// How well these edges alternate where a grid has their modules, at most 1.
float Alternation(const ModuleGrid& grid, const GrayImage& image);

}  // namespace DataMatrixTimingReader
}  // namespace korvo::scanner
