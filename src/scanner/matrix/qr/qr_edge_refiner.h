#pragma once

#include <optional>

#include "scanner/imaging/gray_image.h"
#include "scanner/matrix/module_grid.h"
#include "scanner/matrix/qr/finder_records.h"

// Moves the modules of a QR Code onto the picture's real edges.
namespace korvo::scanner::QrEdgeRefiner {

// The modules that do not depend on what a symbol says, as ModuleGrid::Fit takes them.
GrayImage FixedModules(int size);

struct FittedGrid {
  ModuleGrid grid;
  float share;  // of the edges in the symbol's fixed patterns that are where they should be
};

// Whether the finder patterns of a grid are to be seen, on paper that may be bent. Takes much less
// time than what follows, and ends it for most things that are no symbol.
bool MayBeSymbol(ModuleGrid grid, const GrayImage& image);

// The grid of a symbol whose corners are known roughly, laid on all patterns that every symbol of
// its size has. Paper need not be flat. None where those patterns are not to be seen.
std::optional<FittedGrid> RefineState(const QrDetectorState& state, const GrayImage& image);

// The same for paper that bends between those patterns, too: what lies near them is read first and
// shows how it goes on.
ModuleGrid FollowPaper(const QrDetectorState& state, const GrayImage& image);
// From a grid that lies on the modules known of any symbol.
ModuleGrid FollowPaper(ModuleGrid grid, const GrayImage& image, const GrayImage& fixed);

}  // namespace korvo::scanner::QrEdgeRefiner
