#pragma once

#include "generator/symbology_renderer.h"

namespace korvo::generator {

// QR Code (ISO/IEC 18004), versions 1 to 40, as small as the text allows.
class QrCodeRenderer : public SymbologyRenderer {
 public:
  using SymbologyRenderer::SymbologyRenderer;

 protected:
  std::string Encode(const Text& text) override;
  void ComputeBarHeightPixels() override;
};

}  // namespace korvo::generator
