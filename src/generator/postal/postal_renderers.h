#pragma once

#include <string_view>

#include "generator/symbology_renderer.h"

// Codes that the posts print on letters: bars of equal width that differ in height. Their sizes are
// physical ones; what the settings ask for holds only within the limits of each post.
namespace korvo::generator {

// A length and what is drawn in its place where it lies outside the limits.
struct PostalLength {
  float least, most, usual;

  float Choose(float asked) const { return asked < least || asked > most ? usual : asked; }
};

// Tall and short bars on one line: digits and a check digit, framed by two tall bars.
class PostnetRenderer : public SymbologyRenderer {
 public:
  using SymbologyRenderer::SymbologyRenderer;

 protected:
  Text ValidateData(const Text& text) const override;
  std::string Encode(const Text& digits) override;
  void ComputeModuleWidthPixels() override;
  void ComputeBarHeightPixels() override;

  // Whether tall stands for short and the other way round.
  virtual bool IsInverted() const { return false; }
};

class PlanetRenderer : public PostnetRenderer {
 public:
  using PostnetRenderer::PostnetRenderer;

 protected:
  bool IsInverted() const override { return true; }
};

// Four states: full bar, ascender, descender and tracker.
class FourStateRenderer : public SymbologyRenderer {
 public:
  using SymbologyRenderer::SymbologyRenderer;

 protected:
  void ComputeModuleWidthPixels() override;
  void ComputeBarHeightPixels() override;

  // In millimetres.
  virtual PostalLength ModuleWidth() const { return {0.4f, 0.6f, 0.5f}; }
  virtual PostalLength BarHeight() const { return {4.2f, 5.8f, 5.0f}; }
  // The height of an ascender in parts of a full bar.
  virtual float AscenderShare() const { return 3.15f / 5.0f; }
};

// Royal Mail: digits and capitals.
class Rm4sccRenderer : public FourStateRenderer {
 public:
  using FourStateRenderer::FourStateRenderer;

 protected:
  Text ValidateData(const Text& text) const override;
  std::string Encode(const Text& text) override;
  PostalLength ModuleWidth() const override { return {0.38f, 0.63f, 0.55f}; }
  PostalLength BarHeight() const override { return {4.22f, 5.84f, 5.03f}; }
  float AscenderShare() const override { return 3.15f / 5.03f; }
};

// Six digits in the bars of Royal Mail.
class SingaporePostRenderer : public FourStateRenderer {
 public:
  using FourStateRenderer::FourStateRenderer;

 protected:
  Text ValidateData(const Text& text) const override;
  std::string Encode(const Text& code) override;
};

// Eight digits that name a delivery point.
class AustraliaPostRenderer : public FourStateRenderer {
 public:
  using FourStateRenderer::FourStateRenderer;

 protected:
  Text ValidateData(const Text& text) const override;
  std::string Encode(const Text& deliveryPoint) override;

  // The pattern of a format code, a delivery point and the bars of a field behind them, which says
  // `information`.
  std::string EncodeFields(TextView formatCode, TextView deliveryPoint, TextView information,
                           std::string_view field);
};

// USPS Intelligent Mail: a tracking code of 20 digits and a ZIP code of none, 5, 9 or 11.
class OneCodeRenderer : public FourStateRenderer {
 public:
  using FourStateRenderer::FourStateRenderer;

 protected:
  Text ValidateData(const Text& text) const override;
  std::string Encode(const Text& digits) override;
  void ComputeModuleWidthPixels() override;
  void ComputeBarHeightPixels() override;
};

}  // namespace korvo::generator
