/*
 * Puts GS1 data into the form that Code128Renderer::Encode takes. The trade item and container
 * renderers add identifier and check digit and pass the result to Gs1Code128Renderer::Encode,
 * which checks its elements; Ean128Renderer joins them unchecked.
 */
#include "generator/linear/gs1_code128_renderers.h"

#include "symbology/check_characters.h"
#include "symbology/function_characters.h"
#include "symbology/gs1.h"

namespace korvo::generator {
namespace {

constexpr TextView kMark = u"]C1";  // of GS1 data, as readers tell it

Text WithGtinCheck(const Text& digits) { return digits + symbology::GtinCheck(digits); }

}  // namespace

std::string Gs1Code128Renderer::Encode(const Text& text) {
  SetDisplayText(text);
  const auto elements = symbology::SplitGs1Elements(text);
  symbology::CheckGs1Elements(elements);
  return Code128Renderer::Encode(symbology::kFnc1 + symbology::JoinGs1Elements(elements));
}

Text Ean128Renderer::ValidateData(const Text& text) const {
  // A typed mark is dropped here because Encode puts it in front again.
  return KeepCharacters(TextView(text).substr(text.starts_with(kMark) ? kMark.size() : 0));
}

std::string Ean128Renderer::Encode(const Text& text) {
  SetDisplayText(text);
  const auto elements = symbology::SplitGs1Elements(text);
  return Code128Renderer::Encode(Text(kMark) + symbology::JoinGs1Elements(elements));
}

std::string Ean14Renderer::Encode(const Text& text) {
  return Gs1Code128Renderer::Encode(u"(01)" + WithGtinCheck(text));
}

Text Sscc18Renderer::ValidateData(const Text& text) const {
  Text digits = KeepCharacters(text);
  // The zeros count as the identifier only in parentheses or when over 18 digits are there: 20
  // digits beginning 00 lose two, an 18-digit number beginning 00 keeps them.
  const bool hasIdentifier = text.starts_with(u"(00)") || digits.size() > 18;
  if (hasIdentifier && digits.starts_with(u"00")) digits.erase(0, 2);
  return FitNumber(digits);
}

std::string Sscc18Renderer::Encode(const Text& text) {
  return Gs1Code128Renderer::Encode(u"(00)" + WithGtinCheck(text));
}

}  // namespace korvo::generator
