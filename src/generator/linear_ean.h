#pragma once

#include "generator/symbology_renderer.h"

// EAN and UPC (ISO/IEC 15420), and the book, serial and music numbers in EAN-13. Data is cut or
// filled with zeros to its length; a check digit that is typed gives way to the computed one.
namespace korvo::generator {

class EanUpcRenderer : public SymbologyRenderer {
 public:
  using SymbologyRenderer::SymbologyRenderer;

 protected:
  // The number with its check digit, which becomes the display text.
  Text CompleteNumber(const Text& digits);
};

class Ean13Renderer : public EanUpcRenderer {
 public:
  using EanUpcRenderer::EanUpcRenderer;

 protected:
  Text ValidateData(const Text& text) const override;
  std::string Encode(const Text& text) override;
};

class Ean8Renderer : public EanUpcRenderer {
 public:
  using EanUpcRenderer::EanUpcRenderer;

 protected:
  Text ValidateData(const Text& text) const override;
  std::string Encode(const Text& text) override;
};

class UpcaRenderer : public EanUpcRenderer {
 public:
  using EanUpcRenderer::EanUpcRenderer;

 protected:
  Text ValidateData(const Text& text) const override;
  std::string Encode(const Text& text) override;
};

// Number system 0 only. Eight digits are a whole number, with number system and check digit.
class UpceRenderer : public EanUpcRenderer {
 public:
  using EanUpcRenderer::EanUpcRenderer;

 protected:
  Text ValidateData(const Text& text) const override;
  std::string Encode(const Text& text) override;
};

class IsbnRenderer : public Ean13Renderer {
 public:
  using Ean13Renderer::Ean13Renderer;

 protected:
  Text ValidateData(const Text& text) const override;
};

class IssnRenderer : public Ean13Renderer {
 public:
  using Ean13Renderer::Ean13Renderer;

 protected:
  Text ValidateData(const Text& text) const override;
};

class IsmnRenderer : public Ean13Renderer {
 public:
  using Ean13Renderer::Ean13Renderer;

 protected:
  Text ValidateData(const Text& text) const override;
};

}  // namespace korvo::generator
