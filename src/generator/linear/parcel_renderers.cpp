#include "generator/linear/parcel_renderers.h"

#include "common/errors.h"
#include "symbology/check_characters.h"
#include "symbology/parcels.h"
#include "symbology/text_filter.h"

namespace korvo::generator {
namespace {

using symbology::DigitsOnly;
using symbology::FilterAndFit;
using symbology::kDigits;
using symbology::Pad;

// The first letter of the text that may tell the service: not R, which every number begins with,
// and not the country code.
char16_t ServiceLetter(TextView text) {
  while (!text.empty()) {
    if (text.starts_with(symbology::kSwissItemSuffix)) {
      text.remove_prefix(symbology::kSwissItemSuffix.size());
      continue;
    }
    const char16_t c = text[0];
    const char16_t capital = c >= u'a' && c <= u'z' ? static_cast<char16_t>(c - 32) : c;
    if (symbology::IsLetter(capital) && capital != u'R') return capital;
    text.remove_prefix(1);
  }
  return u'M';
}

// Inserts `separator` at places that count the separators before them.
Text Grouped(Text text, std::initializer_list<size_t> places, char16_t separator) {
  for (const size_t place : places) text.insert(place, 1, separator);
  return text;
}

void CheckParcel(TextView text) {
  if (text.size() != symbology::kEParcelLength) {
    throw InvalidCodeException("An eParcel article has 29 characters, not " +
                               std::to_string(text.size()) + ".");
  }
  int number = 1;
  for (const auto& field : symbology::kEParcelFields) {
    if (!field.IsValid(text)) {
      const bool isNumber = field.characters == symbology::ParcelCharacters::Digits;
      throw InvalidCodeException("Field " + std::to_string(number) + " of the eParcel article, \"" +
                                 ToUtf8(text.substr(field.start, field.length)) +
                                 "\", does not consist of " +
                                 (isNumber ? "digits." : "digits and capitals."));
    }
    ++number;
  }
}

}  // namespace

Text SwissPostParcelRenderer::ValidateData(const Text& text) const {
  const Text digits = DigitsOnly(text);
  if (digits.size() == 8 || digits.size() == 9) {
    const Text number = digits.substr(0, 8);
    return Text{u'R', ServiceLetter(text)} + number + *symbology::SwissPostParcelCheck(number) +
           Text(symbology::kSwissItemSuffix);
  }
  constexpr TextView kPrefix = symbology::kSwissParcelPrefix;
  constexpr size_t kLength = symbology::kSwissParcelLength;
  if (digits.starts_with(kPrefix)) return FilterAndFit(digits, kDigits, kLength, Pad::Right);
  // With the prefix in front, a longer number would lose its end.
  if (digits.size() > kLength - kPrefix.size()) ThrowInvalidData();
  return Text(kPrefix) + FilterAndFit(digits, kDigits, kLength - kPrefix.size(), Pad::Right);
}

std::string SwissPostParcelRenderer::Encode(const Text& text) {
  SetDisplayText(text[0] == u'R' ? Grouped(text, {2, 6, 10, 14}, u' ')
                                 : Grouped(text, {2, 5, 12}, u'.'));
  return Code128Renderer::Encode(text);
}

std::string AustralianPosteParcelRenderer::Encode(const Text& text) {
  CheckParcel(text);
  SetDisplayText(text.substr(8, 16));
  return Code128Renderer::Encode(text);
}

}  // namespace korvo::generator
