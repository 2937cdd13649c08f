#pragma once

#include <optional>

#include "common/geometry.h"
#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/vectors.h"

namespace korvo::scanner {

// The direction that most edges of a part of an image run along, or square to: that of the rows or
// bars of a symbol that fills it. None where less than `leastShare` of them, from 0 to 1, agree on
// one: those of leaves run in all directions.
std::optional<PointD> FindMainWay(const GrayImage& image, const Rectangle& place,
                                  double leastShare);

}  // namespace korvo::scanner
