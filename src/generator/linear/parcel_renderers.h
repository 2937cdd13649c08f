#pragma once

#include "generator/linear/code128_renderer.h"

// Parcel numbers of the posts in Code 128.
namespace korvo::generator {

// Eight or nine digits are the number of a registered item, "RM 123 456 785 CH", whose ninth digit
// is computed; anything else is a parcel number of 18 digits beginning 99.
class SwissPostParcelRenderer : public Code128Renderer {
 public:
  using Code128Renderer::Code128Renderer;

 protected:
  Text ValidateData(const Text& text) const override;
  std::string Encode(const Text& text) override;
};

// An article of the eParcel service: 29 characters in fixed fields.
class AustralianPosteParcelRenderer : public Code128Renderer {
 public:
  using Code128Renderer::Code128Renderer;

 protected:
  std::string Encode(const Text& text) override;
};

}  // namespace korvo::generator
