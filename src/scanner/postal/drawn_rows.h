#pragma once

#include <functional>
#include <vector>

#include "scanner/context/image_view.h"
#include "scanner/postal/bar_row_walker.h"

namespace korvo::scanner {

// Finds rows of upright bars that are hardly wider than a pixel, as a computer draws them: each
// pixel is as dark as what it covers. Where such bars lie between the pixels they melt into an even
// grey, in which nobody can go from one to the next. But a row begins and ends with a bar, and all
// others stand at equal distances between: only their number is to be found out. So it is where all
// bars were drawn in whole pixels, or so fat that most touch the next one.
//
// `ink` is the same picture as BarRowFinder sees it. Goes on as long as `visit` gives true.
void VisitDrawnRows(const ImageView& view, const GrayImage& ink,
                    const std::function<bool(const std::vector<WalkedBar>&)>& visit);

}  // namespace korvo::scanner
