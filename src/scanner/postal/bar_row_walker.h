#pragma once

#include <optional>
#include <vector>

#include "scanner/postal/bar_row_finder.h"
#include "scanner/postal/grey_plane.h"

namespace korvo::scanner {

// From a seed on in each direction: more than any code has.
inline constexpr size_t kMostWalkedBars = 260;

// A bar on the way.
struct WalkedBar {
  PointD middle;
  PointD down;       // along it, as far as the next bar is away
  double top, foot;  // where it ends, so many times as far below the middle
};

// A few neighbouring bars lean: they stand out best from the gaps when looked at along their own
// direction.
struct BarLean {
  double tilt = 0;     // to the next bar, for each distance downwards
  float standing = 0;  // by how much they stand out, in levels of grey
};

// Of BarRowSeed::kBars bars from the one at `first` on; `down` is about their direction. Nothing
// where they lean much more than that.
std::optional<BarLean> FindLean(const GreyPlane& plane, PointD first, PointD step, PointD down);

// Follows a row of bars from its seed in both directions, however it drifts, and gives its bars in
// order. Empty where they are none of a postal code, or have less than that contrast.
std::vector<WalkedBar> WalkBarRow(const GreyPlane& plane, const BarRowSeed& seed,
                                  float leastContrast);

}  // namespace korvo::scanner
