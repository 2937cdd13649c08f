#pragma once

#include <limits>
#include <optional>
#include <span>
#include <vector>

#include "scanner/linear/matching/region_scan_line.h"
#include "scanner/linear/reader_registry.h"

namespace korvo::scanner {

// What a place must show to be worth a look, each with what stands before it.
enum class Evidence {
  LongBars,    // that go on for a while, other than those of letters, stacked and matrix symbols
  WideSymbol,  // no narrower one was ever read where blur hides edges
  SteadyBars,  // that are the same for a good part of their height
};

// One way to read the bars of a place, strip by strip.
struct Look {
  // After these a symbol that was read clearly needs no more.
  static constexpr size_t kFewStrips = 3;

  ReaderSet readers;
  Evidence needs = Evidence::LongBars;

  // Where the strips lie, as parts of the height of the bars, and how high they are: a part of that
  // again, and so many pixels at most.
  std::span<const double> strips = {};
  double height = 1 / 3.0;
  double mostHeight = std::numeric_limits<double>::max();
  // Gives up after so many strips that show nothing: where a picture shows a symbol or two, and on
  // a page of labels, which may hold hundreds.
  size_t mostVain = 1, mostVainOnPage = mostVain;
  // Whether one reading of a symbol leaves so little doubt that no further strip is needed.
  bool endsWithFirst = false;
  // How far strips reach beyond the place on both sides, in heights of the bars.
  double reach = 0;
  // Whether a neighbour may be read in its stead: only what covers the place's middle counts.
  bool mayMeetNeighbours = false;

  // See RegionScanLine: for the first strip, and for those behind it while nothing was read.
  double leastContrast = RegionScanLine::kClear, contrastLater = leastContrast;
  std::optional<ScanLine::Fault> mends = std::nullopt;
  bool weighsBars = false;
  // Whether symbols are drawn until one looks like the picture, see ScanLine::IsBlurred(), and
  // whether such drawings may look a little like it from its wrong end, too.
  bool draws = false, comparesEnds = false;
};

// The looks that a place gets where plain strips read nothing, in their order: what is quick comes
// first.
std::vector<Look> PlanLooks(BarCodeReadType types);

}  // namespace korvo::scanner
