#pragma once

#include "generator/symbology_renderer.h"

namespace korvo::generator {

// Code 93: digits, capitals and seven signs, with asterisks around them as in Code 39.
class Code93Renderer : public SymbologyRenderer {
 public:
  using SymbologyRenderer::SymbologyRenderer;

 protected:
  Text ValidateData(const Text& text) const override;
  std::string Encode(const Text& text) override;
};

// Code 93 with shift characters: any ASCII text.
class Code93ExtendedRenderer : public Code93Renderer {
 public:
  using Code93Renderer::Code93Renderer;

 protected:
  Text ValidateData(const Text& text) const override;
};

}  // namespace korvo::generator
