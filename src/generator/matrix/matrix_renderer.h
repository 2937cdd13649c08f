#pragma once

#include "generator/symbology_renderer.h"

namespace korvo::generator {

// Symbols of square modules, which are square on paper: where a dot is not, neither are the modules
// in pixels.
class MatrixRenderer : public SymbologyRenderer {
 public:
  using SymbologyRenderer::SymbologyRenderer;

 protected:
  void ComputeModuleWidthPixels() override;
  void ComputeBarHeightPixels() override;
};

}  // namespace korvo::generator
