#include "generator/linear/code39_renderers.h"

#include <algorithm>

#include "generator/pattern.h"
#include "symbology/check_characters.h"
#include "symbology/element_patterns.h"
#include "symbology/full_ascii.h"
#include "symbology/text_filter.h"

namespace korvo::generator {
namespace {

using symbology::kCode39Alphabet;

void AppendCharacter(std::string& pattern, symbology::Widths widths) {
  AppendNarrowWide(pattern, widths);
  pattern += '0';
}

std::string EncodeCode39(TextView characters) {
  std::string pattern;
  pattern.reserve((characters.size() + 2) * 10);
  AppendCharacter(pattern, symbology::kCode39Guard);
  for (const char16_t c : characters) {
    AppendCharacter(pattern, symbology::kCode39[kCode39Alphabet.find(c)]);
  }
  AppendCharacter(pattern, symbology::kCode39Guard);
  return pattern;
}

Text ToCapitals(Text text) {
  for (char16_t& c : text) {
    if (c >= u'a' && c <= u'z') c = static_cast<char16_t>(c - u'a' + u'A');
  }
  return text;
}

}  // namespace

Text Code39Renderer::ValidateData(const Text& text) const {
  return symbology::KeepChars(ToCapitals(text), kCode39Alphabet);
}

std::string Code39Renderer::Encode(const Text& text) {
  return EncodeCode39(WantsCheckSum(false) ? text + ComputeCheckText(text) : text);
}

std::string Code39ExtendedRenderer::Encode(const Text& text) {
  const Text characters = symbology::ExpandFullAscii39(text);
  return EncodeCode39(WantsCheckSum(false) ? characters + ComputeCheckText(text) : characters);
}

Text VinRenderer::ValidateData(const Text& text) const {
  constexpr TextView kAllowed = kCode39Alphabet.substr(0, 36);  // digits and capitals
  constexpr size_t kLength = 17, kCheckPlace = 8;
  const Text typed = symbology::KeepChars(ToCapitals(text), kAllowed);
  Text vin = symbology::FilterAndFit(typed, kAllowed, kLength, symbology::Pad::Right);
  std::ranges::replace_if(
      vin, [](char16_t c) { return c == u'I' || c == u'O' || c == u'Q'; }, u'0');
  // Outside America any character may stand in the place of the check digit: a whole number stays.
  if (typed.size() < kLength) vin.replace(kCheckPlace, 1, *symbology::VinCheck(vin));
  return vin;
}

std::string VinRenderer::Encode(const Text& text) {
  const Text vin = u"I" + text;
  SetDisplayText(vin);
  return EncodeCode39(vin);
}

Text PznRenderer::ValidateData(const Text& text) const {
  const Text digits = symbology::DigitsOnly(text).substr(0, 8);
  if (digits.size() < 7) return digits + Text(6 - digits.size(), u'0');
  // A whole number, whose last digit must be right: cut or mended it would name another product.
  const Text number = digits.substr(0, digits.size() - 1);
  if (symbology::PznCheck(number) != digits.substr(number.size())) ThrowInvalidData();
  return number;
}

std::string PznRenderer::Encode(const Text& text) {
  const Text check = ComputeCheckText(text);
  if (check.size() > 1) ThrowInvalidData();  // such numbers are never assigned
  SetDisplayText(u"PZN-" + text + check);
  return EncodeCode39(u"-" + text + check);
}

}  // namespace korvo::generator
