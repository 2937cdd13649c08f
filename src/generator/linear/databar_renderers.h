#pragma once

#include <string>
#include <vector>

#include "generator/symbology_renderer.h"
#include "symbology/gs1.h"

// GS1 DataBar (ISO/IEC 24724).
namespace korvo::generator {

// A GTIN of 13 digits; its check digit is shown, not encoded.
class DatabarGtinRenderer : public SymbologyRenderer {
 public:
  using SymbologyRenderer::SymbologyRenderer;

 protected:
  Text ValidateData(const Text& text) const override {
    return FitGtin(text).substr(0, symbology_.digits);
  }
};

// In 96 modules.
class DatabarOmniRenderer : public DatabarGtinRenderer {
 public:
  using DatabarGtinRenderer::DatabarGtinRenderer;

 protected:
  std::string Encode(const Text& gtin) override;
};

// The same, at most 13 modules high.
class DatabarTruncatedRenderer : public DatabarOmniRenderer {
 public:
  using DatabarOmniRenderer::DatabarOmniRenderer;

 protected:
  void ComputeBarHeightPixels() override;
};

// GTINs that begin with 0 or 1, in 79 modules.
class DatabarLimitedRenderer : public DatabarGtinRenderer {
 public:
  using DatabarGtinRenderer::DatabarGtinRenderer;

 protected:
  std::string Encode(const Text& gtin) override;
};

// GS1 elements, "(01)09521234543213(10)ABC", in one row. Readers tell some of them without
// brackets, "(01)0952123454321310ABC", which is understood, too.
class DatabarExpandedRenderer : public SymbologyRenderer {
 public:
  using SymbologyRenderer::SymbologyRenderer;

 protected:
  std::string Encode(const Text& text) override;
};

// The elements that an Expanded symbol shall hold, the check digit of a trade item number computed.
// Throws BarcodeException for what it cannot.
std::vector<symbology::Gs1Element> ReadExpandedElements(TextView text);

// Its data: "0" and "1" for each bit, twelve for each character, padding included.
std::string EncodeExpandedData(const std::vector<symbology::Gs1Element>& elements);

}  // namespace korvo::generator
