#pragma once

#include <array>
#include <span>
#include <utility>
#include <vector>

#include "scanner/context/read_places.h"
#include "scanner/context/scan_context.h"
#include "scanner/stacked/guard_finder.h"
#include "scanner/stacked/pdf417_high_level_decoder.h"

namespace korvo::scanner {

struct StackedSymbol {
  Pdf417Text text;
  bool isMicro = false;
  double module;                  // in pixels
  std::array<PointD, 4> corners;  // clockwise from its own top left

  std::array<Point, 4> RoundCorners() const;
};

// A page may hold so many that asking each for a place would take longer than to read it.
class StackedSymbols {
 public:
  void Add(StackedSymbol symbol);
  bool Contains(PointD place) const;
  std::vector<StackedSymbol> Take() { return std::move(symbols_); }

 private:
  std::vector<StackedSymbol> symbols_;
  ReadPlaces places_;
};

// Reads PDF417 symbols between their guards, or beside one of them: truncated symbols have no
// other, and damaged ones may have lost it.
namespace Pdf417Reader {

std::vector<StackedSymbol> ReadAll(const ScanContext& context, std::span<const Guard> guards);

}  // namespace Pdf417Reader
}  // namespace korvo::scanner
