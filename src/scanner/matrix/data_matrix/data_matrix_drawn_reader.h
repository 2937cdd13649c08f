#pragma once

#include <functional>

#include "scanner/imaging/bit_image.h"
#include "scanner/imaging/gray_image.h"
#include "scanner/imaging/perspective.h"

namespace korvo::scanner {

// Symbols with modules of a pixel or two, as a computer draws them: they stand upright, and each
// pixel is the mean of what it covers. Then all follows from the pixels: where the solid edges lie
// from how dark their outermost ones are, the modules' size from those that alternate, and what
// they are from PixelShares.
namespace DataMatrixDrawnReader {

struct Symbol {
  GrayImage modules;  // as DataMatrixEcc200Decoder takes them
  PointQuad corners;  // as ModuleGrid takes them
};

// Calls see(symbol) wherever the edges are those of a symbol, until it returns false. `dark` is the
// image in black and white.
void FindAll(const GrayImage& image, const BitImage& dark,
             const std::function<bool(const Symbol&)>& see);

}  // namespace DataMatrixDrawnReader
}  // namespace korvo::scanner
