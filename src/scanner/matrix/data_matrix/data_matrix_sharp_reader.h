#pragma once

#include <vector>

#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/perspective.h"
#include "scanner/matrix/data_matrix/data_matrix_finder.h"

namespace korvo::scanner {

// Symbols with modules of a pixel or two, as a computer draws them: they stand upright, and each
// pixel is the mean of what it covers. Then all follows from the pixels: where the solid edges lie
// from how dark their outermost ones are, the modules' size from those that alternate, and what
// they are from PixelShares.
namespace DataMatrixSharpReader {

struct Symbol {
  GrayImage modules;  // as DataMatrixEcc200Decoder takes them
  PointQuad corners;  // as ModuleGrid takes them
};

// Mostly none or one: of all sizes whose edges alternate just as the picture does.
std::vector<Symbol> FindAll(const GrayImage& image, const DataMatrixFinderL& finder);

}  // namespace DataMatrixSharpReader
}  // namespace korvo::scanner
