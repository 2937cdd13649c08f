#pragma once

#include "generator/symbology_renderer.h"

// The small numeric symbologies.
namespace korvo::generator {

// Digits and "-$:/.+" between a start and a stop letter, A to D, that the data or else the settings
// tell.
class CodabarRenderer : public SymbologyRenderer {
 public:
  using SymbologyRenderer::SymbologyRenderer;

 protected:
  Text ValidateData(const Text& text) const override;
  std::string Encode(const Text& text) override;
};

// Digits and "-".
class Code11Renderer : public SymbologyRenderer {
 public:
  using SymbologyRenderer::SymbologyRenderer;

 protected:
  std::string Encode(const Text& text) override;
};

// Also called Modified Plessey.
class MsiRenderer : public SymbologyRenderer {
 public:
  using SymbologyRenderer::SymbologyRenderer;

 protected:
  std::string Encode(const Text& text) override;
};

// A number from 3 to 131070 on a medicine's package; anything else is refused.
class PharmacodeRenderer : public SymbologyRenderer {
 public:
  using SymbologyRenderer::SymbologyRenderer;

 protected:
  Text ValidateData(const Text& text) const override;
  std::string Encode(const Text& text) override;
  // At least 6 millimetres.
  void ComputeBarHeightPixels() override;
};

}  // namespace korvo::generator
