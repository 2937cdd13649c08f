#pragma once

#include "extras/scanner/collections.h"

// Whether the quadrilaterals of two results overlap.
namespace korvo::scanner::QuadRegion {

// Goes round the corners from top to bottom, those of one row in the order they came in. Throws
// IndexOutOfRangeException for fewer than four corners.
bool Intersects(IntPairList a, IntPairList b);
// The same corners in any order.
bool SameCorners(IntPairList a, IntPairList b);
// Whether two segments cross, or overlap in part on one line.
bool SegmentsIntersect(Point p, Point q, Point r, Point s);

}  // namespace korvo::scanner::QuadRegion
