/*
 * Completes Swiss numbers and checks Australian ones before Code128Renderer draws them. The count
 * of digits in the typed text decides what a Swiss number is: eight or nine make a registered
 * item, any other count a parcel number. Encode relies on ValidateData's result beginning with R
 * for an item and with 99 for a parcel. The Australian renderer changes nothing and throws from
 * Encode where CheckParcel finds a wrong length or field.
 */
#include "generator/linear_parcel.h"

#include "common/errors.h"
#include "symbology/check_characters.h"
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
  constexpr TextView kCountry = u"CH";
  while (!text.empty()) {
    // Both letters go at once, so that neither is taken for the service. "RM123456785CH" gives M
    // at its second letter; "R12345678CH" has no letter left and falls back to M.
    if (text.starts_with(kCountry)) {
      text.remove_prefix(kCountry.size());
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
  // With places 2, 6, 10 and 14, "RM123456785CH" becomes "RM 123 456 785 CH": the second place is
  // 6 rather than 5 because the first space has moved the rest.
  for (const size_t place : places) text.insert(place, 1, separator);
  return text;
}

enum class Characters { Any, Digits, DigitsAndCapitals };

struct Field {
  size_t start, length;
  Characters characters;
};

// The fields follow each other without a gap, each beginning where the one before ends, and the
// last ends at 29. Their order gives the number in the error message, counted from 1.
constexpr Field kParcelFields[] = {
    {0, 3, Characters::Any},     {3, 3, Characters::Digits},
    {6, 2, Characters::Digits},  {8, 3, Characters::DigitsAndCapitals},
    {11, 7, Characters::Digits}, {18, 2, Characters::Digits},
    {20, 2, Characters::Digits}, {22, 1, Characters::Digits},
    {23, 1, Characters::Digits}, {24, 1, Characters::Any},
    {25, 4, Characters::Digits},
};
constexpr size_t kParcelLength = 29;

bool Fits(TextView field, Characters characters) {
  switch (characters) {
    case Characters::Digits:
      return symbology::IsAllDigits(field);
    case Characters::DigitsAndCapitals:
      return symbology::IsCode39Text(field, true);
    default:
      return true;
  }
}

void CheckParcel(TextView text) {
  // Comes first, so that each field below can be cut out at its full length.
  if (text.size() != kParcelLength) {
    throw InvalidCodeException("An eParcel article has 29 characters, not " +
                               std::to_string(text.size()) + ".");
  }
  int number = 1;
  for (const auto& [start, length, characters] : kParcelFields) {
    const TextView field = text.substr(start, length);
    if (!Fits(field, characters)) {
      throw InvalidCodeException(
          "Field " + std::to_string(number) + " of the eParcel article, \"" + ToUtf8(field) +
          "\", does not consist of " +
          (characters == Characters::Digits ? "digits." : "digits and capitals."));
    }
    ++number;
  }
}

}  // namespace

Text SwissPostParcelRenderer::ValidateData(const Text& text) const {
  constexpr TextView kPrefix = u"99";
  const Text digits = DigitsOnly(text);
  if (digits.size() == 8 || digits.size() == 9) {
    // Only the first eight digits are kept; a typed ninth gives way to the computed one.
    const Text number = digits.substr(0, 8);
    return Text{u'R', ServiceLetter(text)} + number + *symbology::SwissPostParcelCheck(number) +
           u"CH";
  }
  // A number that begins with 99 is taken as having its prefix already, so it may have 18 digits,
  // where others may have 16.
  if (digits.starts_with(kPrefix)) return FilterAndFit(digits, kDigits, 18, Pad::Right);
  // With the prefix in front, a longer number would lose its end.
  if (digits.size() > 16) ThrowInvalidData();
  return Text(kPrefix) + FilterAndFit(digits, kDigits, 16, Pad::Right);
}

std::string SwissPostParcelRenderer::Encode(const Text& text) {
  // The dots divide a parcel number into groups of 2, 2, 6 and 8 digits.
  SetDisplayText(text[0] == u'R' ? Grouped(text, {2, 6, 10, 14}, u' ')
                                 : Grouped(text, {2, 5, 12}, u'.'));
  return Code128Renderer::Encode(text);
}

std::string AustralianPosteParcelRenderer::Encode(const Text& text) {
  CheckParcel(text);
  // Leaves out the first eight and the last five characters, which stand in the bars only.
  SetDisplayText(text.substr(8, 16));
  return Code128Renderer::Encode(text);
}

}  // namespace korvo::generator
