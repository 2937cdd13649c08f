#pragma once

#include "generator/postal/postal_renderers.h"
#include "generator/stacked/pdf417_renderer.h"

// Symbols with fields that callers have no settings for.
namespace korvo::generator {

// Australia Post with one of its other format codes: 45, 59, 62, 87 or 92; any other number stands
// for 11. With 59 and 62 up to five and ten characters of a customer's follow the delivery point.
class CustomerPostRenderer : public AustraliaPostRenderer {
 public:
  CustomerPostRenderer(const GeneratorSettings& settings, int formatCode);

 protected:
  Text ValidateData(const Text& text) const override;
  std::string Encode(const Text& text) override;

 private:
  const int formatCode_;
};

// Macro PDF417 that tells how many symbols make the file.
class CountedPdf417Renderer : public MacroPdf417Renderer {
 public:
  CountedPdf417Renderer(const GeneratorSettings& settings, int count)
      : MacroPdf417Renderer(settings), count_(count) {}

 protected:
  Pdf417Codewords BuildMacroControlBlock() const override;

 private:
  const int count_;
};

}  // namespace korvo::generator
