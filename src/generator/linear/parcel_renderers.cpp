/*
 * Completes or checks the parcel numbers of two posts and draws them with Code128Renderer. For the
 * Swiss post, ValidateData first tries to read a registered item and otherwise builds a parcel
 * number, and Encode tells the two apart by their first letter. The Australian article is not
 * completed: its Encode refuses a wrong length or field with an InvalidCodeException before
 * anything is drawn.
 */
#include "generator/linear/parcel_renderers.h"

#include <optional>

#include "common/errors.h"
#include "symbology/check_characters.h"
#include "symbology/parcels.h"
#include "symbology/text_filter.h"

namespace korvo::generator {
namespace {

// A registered item, "RM123456785CH": the letter behind the R tells the service, M where nobody
// typed one.
struct Item {
  char16_t service;
  Text digits;
};

// Nothing for anything else, such as the number of a parcel.
std::optional<Item> ReadItem(TextView text) {
  Text letters, digits;
  for (const char16_t c : text) {
    if (symbology::IsSign(c)) continue;
    // After the first digit everything goes to `digits`, so "RM123456785CH" splits into "RM" and
    // "123456785CH". The country code can then be cut off the end, and a letter left among the
    // digits makes the text no item.
    Text& part = symbology::IsDigit(c) || !digits.empty() ? digits : letters;
    part += symbology::ToCapital(c);
  }
  if (digits.ends_with(symbology::kSwissItemSuffix)) {
    digits.resize(digits.size() - symbology::kSwissItemSuffix.size());
  }
  if (!symbology::IsAllDigits(digits) || digits.size() < 8 || digits.size() > 9)
    return std::nullopt;
  if (letters.empty() || letters == symbology::kSwissItemPrefix) return Item{u'M', digits};
  // "RM" becomes "M", while a single letter other than the prefix is the service itself.
  if (letters.size() == 2 && letters.starts_with(symbology::kSwissItemPrefix)) letters.erase(0, 1);
  if (letters.size() > 1 || !symbology::IsLetter(letters[0])) return std::nullopt;
  return Item{letters[0], digits};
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
  if (const auto item = ReadItem(text)) {
    // A typed ninth digit is dropped, since the check digit is computed from the first eight.
    const Text number = item->digits.substr(0, 8);
    return Text{u'R', item->service} + number + symbology::SwissPostParcelCheck(number) +
           Text(symbology::kSwissItemSuffix);
  }
  const Text digits = KeepCharacters(text);
  // Empty input stays empty; otherwise it would become a prefix followed by zeros.
  if (digits.empty()) return {};
  constexpr size_t kLength = symbology::kSwissParcelLength;
  const bool isWhole = digits.starts_with(symbology::kSwissParcelPrefix);
  const Text parcel = isWhole ? digits : Text(symbology::kSwissParcelPrefix) + digits;
  // Has to come before the filling, where the difference of unsigned sizes would wrap around.
  // Without its 99 a number may have 16 digits, and "12" becomes 9912 and fourteen zeros.
  if (parcel.size() > kLength) ThrowWrongLength(digits);
  return parcel + Text(kLength - parcel.size(), u'0');
}

std::string SwissPostParcelRenderer::Encode(const Text& text) {
  SetDisplayText(text[0] == u'R' ? Grouped(text, {2, 6, 10, 14}, u' ')
                                 : Grouped(text, {2, 5, 12}, u'.'));
  return Code128Renderer::Encode(text);
}

std::string AustralianPosteParcelRenderer::Encode(const Text& text) {
  CheckParcel(text);
  // People read the sixteen characters from the ninth on, while the bars hold all 29.
  SetDisplayText(text.substr(8, 16));
  return Code128Renderer::Encode(text);
}

}  // namespace korvo::generator
