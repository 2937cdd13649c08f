#pragma once

#include <vector>

#include "scanner/imaging/block_threshold.h"

// Where a picture shows enough to be a symbol of any kind. Most of what cameras see doesn't: it has
// even areas, with a sensor's noise at most, and lone edges between them.
namespace korvo::scanner {

// 0 for the blocks of areas of at least three by three that all have some contrast, 255 for others.
GrayImage FindPatternedBlocks(const GrayFilters::BlockContrast::Range& blocks);

// Rectangles around all blocks that are 0, with gaps of two blocks and more between them.
std::vector<Rectangle> CutAlongGaps(const GrayImage& blocks);

// Rectangles of pixels around all of these, with a block more to each side. None overlaps another.
std::vector<Rectangle> FindPatternedAreas(const GrayFilters::BlockContrast& contrast, Size image);

}  // namespace korvo::scanner
