#pragma once

#include "generator/matrix/matrix_renderer.h"

namespace korvo::generator {

// Aztec Code (ISO/IEC 24778): the smallest symbol, or the layers that aztecLayers asks for.
class AztecRenderer : public MatrixRenderer {
 public:
  using MatrixRenderer::MatrixRenderer;

 protected:
  std::string Encode(const Text& text) override;
};

}  // namespace korvo::generator
