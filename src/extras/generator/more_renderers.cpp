/*
 * Extends two barcode renderers: one adds a customer field to the Australia Post code, the other a
 * segment count to the PDF417 macro block. In the postal one, ValidateData must accept a text
 * before Encode takes it, as Encode looks up characters without checking them.
 */
#include "extras/generator/more_renderers.h"

#include <algorithm>
#include <array>

#include "symbology/pdf417_tables.h"
#include "symbology/postal_tables.h"

namespace korvo::generator {
namespace {

constexpr size_t kDeliveryPointDigits = 8;

// The room for a customer, in characters and in bars.
struct CustomerField {
  size_t characters, bars;
};

// A character takes three bars and one filler ends the field: 5 * 3 + 1 = 16 and 10 * 3 + 1 = 31.
// Other formats have the filler alone.
CustomerField FieldOf(int formatCode) {
  if (formatCode == 59) return {5, 16};
  if (formatCode == 62) return {10, 31};
  return {0, 1};
}

}  // namespace

// A format code that is not in the list becomes 11.
CustomerPostRenderer::CustomerPostRenderer(const GeneratorSettings& settings, int formatCode)
    : AustraliaPostRenderer(settings),
      formatCode_(std::ranges::count(std::array{45, 59, 62, 87, 92}, formatCode) ? formatCode
                                                                                 : 11) {}

Text CustomerPostRenderer::ValidateData(const Text& text) const {
  // The base class checks the leading digits first; a text shorter than 8 would make the next
  // substr throw std::out_of_range.
  AustraliaPostRenderer::ValidateData(text.substr(0, kDeliveryPointDigits));
  const TextView information = TextView(text).substr(kDeliveryPointDigits);
  if (information.size() > FieldOf(formatCode_).characters) {
    ThrowInvalidData("is longer than format " + std::to_string(formatCode_) + " allows");
  }
  const size_t strange = information.find_first_not_of(symbology::kAustraliaPostAlphabet);
  if (strange != TextView::npos) {
    ThrowInvalidData("holds " + ToUtf8(information.substr(strange, 1)));
  }
  return text;
}

std::string CustomerPostRenderer::Encode(const Text& text) {
  const TextView information = TextView(text).substr(kDeliveryPointDigits);
  std::string field;
  for (const char16_t c : information) {
    const size_t index = symbology::kAustraliaPostAlphabet.find(c);
    field += symbology::kAustraliaPostCharacterPatterns[index];
  }
  // Fills up short fields: two characters in format 59 make 6 bars and get 10 fillers.
  field.resize(FieldOf(formatCode_).bars, symbology::kAustraliaPostFiller);
  return EncodeFields(FromUtf8(std::to_string(formatCode_)), text.substr(0, kDeliveryPointDigits),
                      information, field);
}

Pdf417Codewords CountedPdf417Renderer::BuildMacroControlBlock() const {
  constexpr uint16_t kSegmentCountField = 1;
  Pdf417Codewords block = MacroPdf417Renderer::BuildMacroControlBlock();
  if (block.empty() || count_ <= 0) return block;
  Pdf417Codewords field = EncodeNumber(count_);
  field.insert(field.begin(), {symbology::Pdf417Codeword::kMacroOptionalField, kSegmentCountField});
  // The field goes in before the block's last codeword, which stays last; the test for an empty
  // block above keeps end() - 1 valid.
  block.insert(block.end() - 1, field.begin(), field.end());
  return block;
}

}  // namespace korvo::generator
