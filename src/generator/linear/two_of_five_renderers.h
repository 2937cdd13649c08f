#pragma once

#include "generator/symbology_renderer.h"

// The 2 of 5 family: digits only, two of five elements wide.
namespace korvo::generator {

// Only bars carry data. Also called Industrial 2 of 5.
class Standard2of5Renderer : public SymbologyRenderer {
 public:
  using SymbologyRenderer::SymbologyRenderer;

 protected:
  std::string Encode(const Text& text) override;
};

// The same with shorter guards; the check digit belongs to it.
class Iata2of5Renderer : public SymbologyRenderer {
 public:
  using SymbologyRenderer::SymbologyRenderer;

 protected:
  std::string Encode(const Text& text) override;
};

class Matrix2of5Renderer : public SymbologyRenderer {
 public:
  using SymbologyRenderer::SymbologyRenderer;

 protected:
  std::string Encode(const Text& text) override;
};

// Pairs of digits, the first in the bars, the second in the spaces. A zero in front makes their
// number even.
class Interleaved2of5Renderer : public SymbologyRenderer {
 public:
  using SymbologyRenderer::SymbologyRenderer;

 protected:
  std::string Encode(const Text& text) override;

  // What people read, made of the data and the check digit.
  virtual Text ComposeText(const Text& data, const Text& checkText) const;
};

class ItalianPost25Renderer : public Interleaved2of5Renderer {
 public:
  using Interleaved2of5Renderer::Interleaved2of5Renderer;

 protected:
  Text ComposeText(const Text& data, const Text& checkText) const override;
};

// Cartons: 13 digits and their check digit.
class Itf14Renderer : public Interleaved2of5Renderer {
 public:
  using Interleaved2of5Renderer::Interleaved2of5Renderer;

 protected:
  Text ValidateData(const Text& text) const override { return FitGtin(text); }
  Text ComposeText(const Text& data, const Text& checkText) const override;

  // Bearer bars in place of the border: they keep a printing plate from bending the bars.
  void ComputeBorderPixels() override;
  void PaintBorder(SymbolCanvas& canvas) override;
};

// The add-on to ITF-14, six digits.
class Itf6Renderer : public Itf14Renderer {
 public:
  using Itf14Renderer::Itf14Renderer;
};

// Opticians' products: nine digits and their check digit.
class OpcRenderer : public Interleaved2of5Renderer {
 public:
  using Interleaved2of5Renderer::Interleaved2of5Renderer;

 protected:
  Text ComposeText(const Text& data, const Text& checkText) const override;
};

}  // namespace korvo::generator
