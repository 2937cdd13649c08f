/*
 * Encodes four small symbologies as strings of bars and spaces. ValidateData brings the text into
 * the form that Encode relies on: Codabar gets its two letters there, and a Pharmacode is held to
 * its range. Encode then sets the text to display and appends the pattern of each character, by
 * table or, for Pharmacode, by arithmetic.
 */
#include "generator/linear/codabar_renderers.h"

#include <algorithm>
#include <string>

#include "common/errors.h"
#include "generator/pattern.h"
#include "generator/units.h"
#include "symbology/element_patterns.h"
#include "symbology/text_filter.h"

namespace korvo::generator {
namespace {

using symbology::kCodabarAlphabet;
using symbology::kCode11Alphabet;

// The least value gives two narrow bars, the greatest sixteen wide ones.
constexpr int kMinPharmacode = 3, kMaxPharmacode = 131070;

bool IsGuard(char16_t letter) { return letter >= u'A' && letter <= u'D'; }

// A character and the narrow space behind it.
void AppendCharacter(std::string& pattern, symbology::Widths widths) {
  AppendNarrowWide(pattern, widths);
  pattern += '0';
}

int PharmacodeValue(TextView digits) {
  int value = 0;
  // The cap at each step keeps a long number from overflowing, and one that is too large stays too
  // large. No digits give 0, which is refused as too small.
  for (const char16_t c : digits) value = std::min(value * 10 + (c - u'0'), kMaxPharmacode + 1);
  return value;
}

}  // namespace

// Who types the letters at both ends means these, not the settings'.
Text CodabarRenderer::ValidateData(const Text& text) const {
  Text letters{settings_.codabarStartChar, settings_.codabarStopChar};
  TextView data = text;
  // Both ends must be letters, with something between them: "a12b" becomes "A12B", while "A12"
  // takes the letters of the settings and leaves its A to KeepCharacters.
  if (text.size() > 2) {
    const Text ends{symbology::ToCapital(text.front()), symbology::ToCapital(text.back())};
    if (std::ranges::all_of(ends, IsGuard)) {
      letters = ends;
      data = data.substr(1, data.size() - 2);
    }
  }
  // Checked only now, so wrong letters in the settings do no harm when the data brings its own.
  const auto wrong = std::ranges::find_if_not(letters, IsGuard);
  if (wrong != letters.end()) {
    throw BarcodeException(
        "Codabar starts and stops with one of the letters A to D, not with character " +
        std::to_string(*wrong) + ".");
  }
  const Text kept = KeepCharacters(data);
  // Without data the result stays empty, not two letters alone.
  return kept.empty() ? kept : letters[0] + kept + letters[1];
}

std::string CodabarRenderer::Encode(const Text& text) {
  // This counts on the letters that ValidateData put at both ends.
  SetDisplayText(settings_.showStartCharAndStopChar ? text : text.substr(1, text.size() - 2));
  std::string pattern;
  for (const char16_t c : text) {
    AppendCharacter(pattern, symbology::kCodabar[kCodabarAlphabet.find(c)]);
  }
  return pattern;
}

std::string Code11Renderer::Encode(const Text& text) {
  SetDisplayText(text);
  std::string pattern;
  AppendCharacter(pattern, symbology::kCode11Guard);
  // The check characters go into the bars but not into the display text set above.
  for (const char16_t c : WantsCheckSum() ? text + ComputeCheckText(text) : text) {
    AppendCharacter(pattern, symbology::kCode11[kCode11Alphabet.find(c)]);
  }
  AppendCharacter(pattern, symbology::kCode11Guard);
  return pattern;
}

std::string MsiRenderer::Encode(const Text& text) {
  SetDisplayText(text);
  std::string pattern;
  AppendModules(pattern, symbology::kMsiStart);
  for (const char16_t c : WantsCheckSum() ? text + ComputeCheckText(text) : text) {
    // The highest bit comes first: 6 is 0, 1, 1, 0.
    for (int bit = 3; bit >= 0; --bit) {
      AppendModules(pattern, symbology::kMsiBits[(c - u'0') >> bit & 1]);
    }
  }
  AppendModules(pattern, symbology::kMsiStop);
  return pattern;
}

Text PharmacodeRenderer::ValidateData(const Text& text) const {
  const Text digits = KeepCharacters(text);
  const int value = PharmacodeValue(digits);
  if (value < kMinPharmacode || value > kMaxPharmacode) ThrowInvalidData("is " + ToUtf8(digits));
  return digits;
}

// From the right, an odd number is a narrow bar, an even one a wide bar; what is left over doubles.
std::string PharmacodeRenderer::Encode(const Text& text) {
  SetDisplayText(text);
  std::string pattern;
  // 4 is even and gives a wide bar, then (4 - 1) / 2 = 1 gives a narrow one. Reversed, that is
  // "1002". Leading zeros add no bar.
  for (int value = PharmacodeValue(text); value > 0; value = (value - 1) / 2) {
    if (!pattern.empty()) pattern += "00";
    pattern += value % 2 != 0 ? '1' : '2';
  }
  std::ranges::reverse(pattern);
  return pattern;
}

void PharmacodeRenderer::ComputeBarHeightPixels() {
  constexpr float kMinMillimeters = 6;
  SymbologyRenderer::ComputeBarHeightPixels();
  const float least = BarcodeUnitConverter::ToPixels(GraphicsUnit::Millimeter,
                                                     settings_.resolution.dpiY, kMinMillimeters);
  // The height from the base class can only grow here.
  metrics_.barHeight = std::max(metrics_.barHeight, WholePixels(least));
}

}  // namespace korvo::generator
