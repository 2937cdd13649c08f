#pragma once

#include "generator/linear/code128_renderer.h"

// GS1 element strings, "(01)04012345123456(10)ABC", in Code 128 behind a function character.
namespace korvo::generator {

// Knows the application identifiers: an unknown one and data of a wrong length are refused.
class Gs1Code128Renderer : public Code128Renderer {
 public:
  using Code128Renderer::Code128Renderer;

 protected:
  std::string Encode(const Text& text) override;
};

// Takes any identifier and any data.
class Ean128Renderer : public Code128Renderer {
 public:
  using Code128Renderer::Code128Renderer;

 protected:
  Text ValidateData(const Text& text) const override;
  std::string Encode(const Text& text) override;
};

// A trade item number, 13 digits and their check digit, behind (01).
class Ean14Renderer : public Gs1Code128Renderer {
 public:
  using Gs1Code128Renderer::Gs1Code128Renderer;

 protected:
  Text ValidateData(const Text& text) const override { return FitGtin(text); }
  std::string Encode(const Text& text) override;
};

// The same number under its older name.
class Scc14Renderer : public Ean14Renderer {
 public:
  using Ean14Renderer::Ean14Renderer;
};

// A shipping container's number, 17 digits and their check digit, behind (00).
class Sscc18Renderer : public Gs1Code128Renderer {
 public:
  using Gs1Code128Renderer::Gs1Code128Renderer;

 protected:
  Text ValidateData(const Text& text) const override;
  std::string Encode(const Text& text) override;
};

}  // namespace korvo::generator
