#pragma once

#include "generator/symbology_renderer.h"

namespace korvo::generator {

// Aztec Code (ISO/IEC 24778): the smallest symbol, or the layers that aztecLayers asks for.
class AztecRenderer : public SymbologyRenderer {
 public:
  using SymbologyRenderer::SymbologyRenderer;

 protected:
  std::string Encode(const Text& text) override;
  void ComputeBarHeightPixels() override;
};

}  // namespace korvo::generator
