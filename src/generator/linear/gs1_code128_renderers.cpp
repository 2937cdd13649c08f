#include "generator/linear/gs1_code128_renderers.h"

#include "symbology/check_characters.h"
#include "symbology/function_characters.h"
#include "symbology/gs1.h"

namespace korvo::generator {
namespace {

Text WithGtinCheck(const Text& digits) { return digits + symbology::GtinCheck(digits); }

}  // namespace

std::string Gs1Code128Renderer::Encode(const Text& text) {
  SetDisplayText(text);
  const auto elements = symbology::SplitGs1Elements(text);
  symbology::CheckGs1Elements(elements);
  return Code128Renderer::Encode(symbology::kFnc1 + symbology::JoinGs1Elements(elements));
}

std::string Ean128Renderer::Encode(const Text& text) {
  const auto elements = symbology::SplitGs1Elements(text);
  return Code128Renderer::Encode(symbology::kFnc1 + symbology::JoinGs1Elements(elements));
}

std::string Ean14Renderer::Encode(const Text& text) {
  return Gs1Code128Renderer::Encode(u"(01)" + WithGtinCheck(text));
}

// Zeros that are missing belong in front.
Text Sscc18Renderer::ValidateData(const Text& text) const {
  Text digits = KeepCharacters(text);
  const bool hasIdentifier = text.starts_with(u"(00)") || digits.size() > 18;
  if (hasIdentifier && digits.starts_with(u"00")) digits.erase(0, 2);
  const size_t length = symbology_.digits;
  if (!digits.empty() && digits.size() < length) digits.insert(0, length - digits.size(), u'0');
  return FitNumber(digits);
}

std::string Sscc18Renderer::Encode(const Text& text) {
  return Gs1Code128Renderer::Encode(u"(00)" + WithGtinCheck(text));
}

}  // namespace korvo::generator
