#pragma once

#include <array>
#include <functional>
#include <vector>

#include "scanner/context/scan_context.h"
#include "scanner/imaging/vectors.h"
#include "scanner/stacked/pdf417_high_level_decoder.h"

namespace korvo::scanner {

struct StackedSymbol {
  Pdf417Text text;
  bool isMicro = false;
  std::array<PointD, 4> corners;  // clockwise from its own top left
};

namespace Pdf417Reader {

std::vector<StackedSymbol> ReadAll(const ImageView& view, const std::function<bool()>& stop);

}  // namespace Pdf417Reader
}  // namespace korvo::scanner
