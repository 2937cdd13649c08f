#pragma once

#include <vector>

#include "scanner/shapes/oriented_box.h"

namespace korvo::scanner {

// A box whose length runs along the bars. It holds the bars, but hardly the quiet zones.
struct BarPlace : OrientedBox {
  double share = 1;  // of all change in the grey that is across the bars; noise has half of it
  // How much further along it lies for each pixel across; its own positions along are those at 0
  // across. A camera that looks from aside, and pixels that are not square, slant symbols.
  double slant = 0;
  bool isPart = false;  // other things stand beside it in the same place

  Point Middle() const;
};

// Finds where linear symbols may lie: patches in which the grey changes across one direction and
// hardly along the other. What stands a little above or below is a patch of its own, such as each
// label of a column, and so is what is farther aside than the bars of one symbol, or behind a line
// of a table.
class RegionFinder {
 public:
  explicit RegionFinder(const GrayImage& image);

  // The largest first.
  const std::vector<BarPlace>& Records() const { return records_; }

 private:
  std::vector<BarPlace> records_;
};

}  // namespace korvo::scanner
