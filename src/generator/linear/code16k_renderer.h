#pragma once

#include "generator/symbology_renderer.h"

namespace korvo::generator {

// Code 16K (EN 12323): Code 128's characters in 2 to 16 rows, with a line between them.
class Code16KRenderer : public SymbologyRenderer {
 public:
  using SymbologyRenderer::SymbologyRenderer;

 protected:
  std::string Encode(const Text& text) override;
  void ComputeBarHeightPixels() override;
  // The lines above, between and below the rows; the border of the settings has no place here.
  void ComputeBorderPixels() override {}
  void PaintBorder(SymbolCanvas& canvas) override;
};

}  // namespace korvo::generator
