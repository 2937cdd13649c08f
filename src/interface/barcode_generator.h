#pragma once

#include <memory>
#include <vector>

#include "generator/settings.h"
#include "interface/barcode_settings.h"

namespace korvo::interface {

// What one picture is drawn from. Each property passes here, once: it is checked, and some options
// out of range are passed over and keep the generator's defaults.
generator::GeneratorSettings ToGeneratorSettings(const BarcodeSettings& from);

// Draws the barcode that a settings object describes. The settings are shared with the caller:
// what changes in them shows in the next picture. Any number of threads may draw at once.
class BarCodeGenerator {
 public:
  explicit BarCodeGenerator(std::shared_ptr<const BarcodeSettings> settings);

  // A PNG file.
  std::vector<uint8_t> GenerateImageBytes() const;
  // Rows from the top, R, G, B, A, premultiplied, without gaps; the size is in the settings' unit.
  std::vector<uint8_t> GenerateImageBytes(Size size) const;

  // Copies what the symbol says and how it is laid out, but not its type, colours and fonts.
  static void CopySettings(BarcodeSettings& destination, const BarcodeSettings& source);

 private:
  std::shared_ptr<const BarcodeSettings> settings_;
};

template <>
const Members& MembersOf<BarCodeGenerator>();
template <>
const Members& MembersOf<std::vector<uint8_t>>();

}  // namespace korvo::interface
