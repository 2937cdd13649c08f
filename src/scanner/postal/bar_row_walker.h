#pragma once

#include <vector>

#include "scanner/postal/bar_row_finder.h"
#include "scanner/postal/grey_plane.h"

namespace korvo::scanner {

// A bar on the way: its place, and how black it is along its length, 0 to 1 or about so.
struct WalkedBar {
  PointD middle;
  BarColumn ink;
};

// Follows a row of bars from its seed in both directions, however it drifts, and gives its bars in
// order. Empty where they are none of a postal code, or have less than that contrast.
std::vector<WalkedBar> WalkBarRow(const GreyPlane& plane, const BarRowSeed& seed,
                                  float leastContrast);

}  // namespace korvo::scanner
