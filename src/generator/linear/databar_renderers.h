#pragma once

#include "generator/symbology_renderer.h"

// GS1 DataBar (ISO/IEC 24724).
namespace korvo::generator {

// A GTIN of 13 digits in 96 modules; its check digit is shown, not encoded.
class DatabarOmniRenderer : public SymbologyRenderer {
 public:
  using SymbologyRenderer::SymbologyRenderer;

 protected:
  std::string Encode(const Text& text) override;
};

// The same, at most 13 modules high.
class DatabarTruncatedRenderer : public DatabarOmniRenderer {
 public:
  using DatabarOmniRenderer::DatabarOmniRenderer;

 protected:
  void ComputeBarHeightPixels() override;
};

// GTINs that begin with 0 or 1, in 79 modules.
class DatabarLimitedRenderer : public SymbologyRenderer {
 public:
  using SymbologyRenderer::SymbologyRenderer;

 protected:
  std::string Encode(const Text& text) override;
};

// GS1 elements, "(01)09521234543213(10)ABC", in one row.
class DatabarExpandedRenderer : public SymbologyRenderer {
 public:
  using SymbologyRenderer::SymbologyRenderer;

 protected:
  std::string Encode(const Text& text) override;
};

// The data of an Expanded symbol: "0" and "1" for each bit, twelve for each character, padding
// included. Throws BarcodeException for elements that no symbol holds.
std::string EncodeExpandedData(TextView text);

}  // namespace korvo::generator
