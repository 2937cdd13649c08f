#pragma once

#include <functional>
#include <vector>

#include "scanner/coding/eci_bytes.h"
#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/perspective.h"

namespace korvo::scanner {

struct DataMatrixSymbol {
  EciBytes text;
  // Round the symbol: top right, top left, bottom left (where the solid edges meet), bottom right.
  PointQuad corners{};
};

namespace DataMatrixReader {

// All Data Matrix symbols of an image. Ends early, with what it has, once `stop` says so.
std::vector<DataMatrixSymbol> ReadAll(
    const GrayImage& image, const std::function<bool()>& stop = [] { return false; });

}  // namespace DataMatrixReader
}  // namespace korvo::scanner
