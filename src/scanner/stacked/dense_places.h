#pragma once

#include <span>
#include <vector>

#include "common/geometry.h"
#include "scanner/context/decode_result.h"
#include "scanner/context/image_view.h"

namespace korvo::scanner {

// The places of an image that are as dark as symbols are and have straight sides, with some paper
// around them. Those that results cover are left out.
std::vector<Rectangle> FindDensePlaces(const ImageView& view,
                                       std::span<const DecodeResult> results);

}  // namespace korvo::scanner
