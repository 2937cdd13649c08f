#include "generator/linear/gs1_code128_renderers.h"

#include "symbology/check_characters.h"
#include "symbology/function_characters.h"
#include "symbology/gs1.h"
#include "symbology/text_filter.h"

namespace korvo::generator {
namespace {

using symbology::DigitsOnly;
using symbology::FilterAndFit;
using symbology::kDigits;
using symbology::Pad;

Text WithGtinCheck(const Text& digits) { return digits + *symbology::GtinCheck(digits); }

}  // namespace

std::string Gs1Code128Renderer::Encode(const Text& text) {
  SetDisplayText(text);
  const auto elements = symbology::SplitGs1Elements(text);
  symbology::CheckGs1Elements(elements);
  return Code128Renderer::Encode(symbology::kFnc1 + symbology::JoinGs1Elements(elements));
}

Text Ean128Renderer::ValidateData(const Text& text) const {
  Text ascii = text;
  std::erase_if(ascii, [](char16_t c) { return c >= 0x7F; });
  return ascii;
}

std::string Ean128Renderer::Encode(const Text& text) {
  const auto elements = symbology::SplitGs1Elements(text);
  return Code128Renderer::Encode(symbology::kFnc1 + symbology::JoinGs1Elements(elements));
}

Text Ean14Renderer::ValidateData(const Text& text) const {
  return FilterAndFit(symbology::GtinDigits(text), kDigits, 13, Pad::Right);
}

std::string Ean14Renderer::Encode(const Text& text) {
  return Gs1Code128Renderer::Encode(u"(01)" + WithGtinCheck(text));
}

Text Sscc18Renderer::ValidateData(const Text& text) const {
  Text digits = DigitsOnly(text);
  if (digits.size() > 18) {
    if (!digits.starts_with(u"00")) ThrowInvalidData();
    digits.erase(0, 2);
  }
  return FilterAndFit(digits.substr(0, 17), kDigits, 17, Pad::Left);
}

std::string Sscc18Renderer::Encode(const Text& text) {
  return Gs1Code128Renderer::Encode(u"(00)" + WithGtinCheck(text));
}

}  // namespace korvo::generator
