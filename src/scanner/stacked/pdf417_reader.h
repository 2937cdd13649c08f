#pragma once

#include <array>
#include <span>
#include <vector>

#include "scanner/context/scan_context.h"
#include "scanner/stacked/guard_finder.h"
#include "scanner/stacked/pdf417_high_level_decoder.h"

namespace korvo::scanner {

struct StackedSymbol {
  Pdf417Text text;
  bool isMicro = false;
  std::array<PointD, 4> corners;  // clockwise from its own top left

  bool Contains(PointD place) const;
};

// Reads PDF417 symbols between their guards, or beside one of them: truncated symbols have no
// other, and damaged ones may have lost it.
namespace Pdf417Reader {

// Where rows are not straight, codewords are looked at one after the other. That takes long, so
// that an image has so many vain looks and no more, however often parts of it are read.
int MostLooks(const GrayImage& image);

// Takes vain looks off `looksLeft`.
std::vector<StackedSymbol> ReadAll(const ScanContext& context, std::span<const Guard> guards,
                                   int& looksLeft);

}  // namespace Pdf417Reader
}  // namespace korvo::scanner
