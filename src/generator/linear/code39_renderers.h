#pragma once

#include "generator/symbology_renderer.h"

// Code 39 (ISO/IEC 16388) and the numbers that are written in it.
namespace korvo::generator {

// Many type the asterisks, too, that stand for its start and its end. A check character only where
// the caller asks for it.
class Code39Renderer : public SymbologyRenderer {
 public:
  using SymbologyRenderer::SymbologyRenderer;

 protected:
  Text ValidateData(const Text& text) const override;
  std::string Encode(const Text& text) override;
};

// Any ASCII text, in pairs of characters.
class Code39ExtendedRenderer : public SymbologyRenderer {
 public:
  using SymbologyRenderer::SymbologyRenderer;

 protected:
  std::string Encode(const Text& text) override;
};

// Vehicle identification numbers, import form: "I" and 17 characters.
class VinRenderer : public SymbologyRenderer {
 public:
  using SymbologyRenderer::SymbologyRenderer;

 protected:
  Text ValidateData(const Text& text) const override;
  std::string Encode(const Text& text) override;
};

// German pharmacy numbers: seven digits and a check digit, or six and one in the old form.
class PznRenderer : public SymbologyRenderer {
 public:
  using SymbologyRenderer::SymbologyRenderer;

 protected:
  Text ValidateData(const Text& text) const override;
  std::string Encode(const Text& text) override;
};

}  // namespace korvo::generator
