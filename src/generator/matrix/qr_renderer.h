#pragma once

#include "generator/matrix/matrix_renderer.h"

namespace korvo::generator {

// QR Code (ISO/IEC 18004), versions 1 to 40, as small as the text allows. A text that begins with
// "]Q3" is GS1 data, as readers tell them or as elements in brackets.
class QrCodeRenderer : public MatrixRenderer {
 public:
  using MatrixRenderer::MatrixRenderer;

 protected:
  std::string Encode(const Text& text) override;
};

}  // namespace korvo::generator
