#pragma once

#include <optional>

#include "scanner/imaging/gray_image.h"
#include "scanner/matrix/finder_records.h"
#include "scanner/matrix/module_grid.h"

// Moves the modules of a QR Code onto the picture's real edges.
namespace korvo::scanner::QrEdgeRefiner {

struct FittedGrid {
  ModuleGrid grid;
  float share;  // of the edges in the symbol's fixed patterns that are where they should be
};

// The grid of a symbol whose corners are known roughly, laid on all patterns that every symbol of
// its size has. Paper need not be flat. None where those patterns are not to be seen.
std::optional<FittedGrid> RefineState(const QrDetectorState& state, const GrayImage& image);

// Looks around a place of the grid for an alignment pattern, squares of 5, 3 and 1 modules, and
// tells how many modules away its centre is: at most `reach` on each axis.
std::optional<PointF> FindAlignmentPattern(const ModuleGrid& grid, const GrayImage& image,
                                           PointF place, float reach);

}  // namespace korvo::scanner::QrEdgeRefiner
