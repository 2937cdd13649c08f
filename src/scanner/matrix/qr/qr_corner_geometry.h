#pragma once

#include <optional>

#include "scanner/imaging/gray_image.h"
#include "scanner/matrix/module_grid.h"
#include "scanner/matrix/qr/finder_records.h"

// Small steps from one pattern of a QR Code to another.
namespace korvo::scanner::QrCornerGeometry {

// The sides of a finder pattern, as ways from one module to the next.
struct OrientedCrossings {
  PointF first;   // along the side that leads towards a target
  PointF second;  // along the other one, clockwise from it
};

OrientedCrossings OrientCrossings(const FinderCandidate& finder, PointF target);

// The grid of a symbol of `size` modules a side that runs through the centres of its finder
// patterns, B and C being so many times as far away as A.
ModuleGrid ThroughFinders(const QrDetectorState& state, int size, float depthB, float depthC);

// Looks around a place of the grid for an alignment pattern, squares of 5, 3 and 1 modules, and
// tells how many modules away its centre is: at most `reach` on each axis.
std::optional<PointF> FindAlignmentPattern(const ModuleGrid& grid, const GrayImage& image,
                                           PointF place, float reach);

}  // namespace korvo::scanner::QrCornerGeometry
