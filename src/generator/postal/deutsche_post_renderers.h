#pragma once

#include "generator/linear/two_of_five_renderers.h"

// Deutsche Post's parcel codes: Interleaved 2 of 5 with a fixed number of digits, the last of them
// a check digit.
namespace korvo::generator {

class IdentcodeRenderer : public Interleaved2of5Renderer {
 public:
  using Interleaved2of5Renderer::Interleaved2of5Renderer;

 protected:
  // Grouped as "56.310 243.031 3".
  Text ComposeText(const Text& data, const Text& checkText) const override;
};

class LeitcodeRenderer : public IdentcodeRenderer {
 public:
  using IdentcodeRenderer::IdentcodeRenderer;

 protected:
  // Grouped as "21040.123.456.78 3".
  Text ComposeText(const Text& data, const Text& checkText) const override;
};

}  // namespace korvo::generator
