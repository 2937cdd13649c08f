#include "generator/linear/code39_renderers.h"

#include <algorithm>

#include "generator/pattern.h"
#include "generator/typed_text.h"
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

}  // namespace

Text Code39Renderer::ValidateData(const Text& text) const {
  return KeepCharacters(WithoutAsterisks(text));
}

std::string Code39Renderer::Encode(const Text& text) {
  return EncodeCode39(WantsCheckSum() ? text + ComputeCheckText(text) : text);
}

std::string Code39ExtendedRenderer::Encode(const Text& text) {
  const Text characters = symbology::ExpandFullAscii39(text);
  return EncodeCode39(WantsCheckSum() ? characters + ComputeCheckText(text) : characters);
}

// Outside America any character may stand in the place of the check digit.
Text VinRenderer::ValidateData(const Text& text) const {
  // The import mark, which is added again.
  const bool isMarked = text.size() == 18 && (text[0] == u'I' || text[0] == u'i');
  const Text vin = KeepCharacters(TextView(text).substr(isMarked ? 1 : 0));
  if (vin.size() != static_cast<size_t>(symbology_.digits)) {
    ThrowInvalidData("has " + std::to_string(vin.size()) + " characters");
  }
  return vin;
}

std::string VinRenderer::Encode(const Text& text) {
  const Text vin = u"I" + text;
  SetDisplayText(vin);
  return EncodeCode39(vin);
}

// A whole number has seven digits and a check digit, or six and one in the old form. That must be
// right: cut or mended, the number would name another medicine. Without one, only six digits are
// certain. Behind a bare hyphen scans tell seven digits of a new number, also where the last one
// happens to check an old one.
Text PznRenderer::ValidateData(const Text& text) const {
  const Text digits = KeepCharacters(text);
  if (digits.empty()) return {};
  if (digits.size() < 7) return digits + Text(6 - digits.size(), u'0');
  if (digits.size() > 8) ThrowWrongLength(digits);
  const Text number = digits.substr(0, digits.size() - 1);
  const bool isChecked = symbology::PznCheck(number) == digits.substr(number.size());
  if (digits.size() == 7 && (!isChecked || text.starts_with(u'-'))) {
    ThrowInvalidData(
        "has 7 digits, which may be an old number with its check digit or a new one without");
  }
  if (!isChecked) ThrowInvalidData("has a wrong check digit");
  return number;
}

std::string PznRenderer::Encode(const Text& text) {
  const Text check = ComputeCheckText(text);
  if (check.size() > 1) ThrowInvalidData("is a number that is never assigned");
  SetDisplayText(u"PZN-" + text + check);
  return EncodeCode39(u"-" + text + check);
}

}  // namespace korvo::generator
