#include "generator/postal/deutsche_post_renderers.h"

#include <initializer_list>

#include "common/errors.h"
#include "symbology/text_filter.h"

namespace korvo::generator {
namespace {

Text FitDigits(TextView text, size_t length) {
  return symbology::FilterAndFit(text, symbology::kDigits, length, symbology::Pad::Right);
}

struct Separator {
  size_t position;
  char16_t character;
};

// From the last position to the first.
Text Group(Text digits, std::initializer_list<Separator> separators) {
  for (const Separator& s : separators) digits.insert(s.position, 1, s.character);
  return digits;
}

}  // namespace

Text IdentcodeRenderer::ValidateData(const Text& text) const { return FitDigits(text, 11); }

bool IdentcodeRenderer::HasCheckDigit() const {
  if (settings_.useChecksum == CheckSumMode::Never) {
    throw BarcodeException(
        "UseChecksum is Never; the check digit of Identcode and Leitcode cannot be left out.");
  }
  return true;
}

Text IdentcodeRenderer::ComposeText(const Text& data, const Text& checkText) const {
  return Group(data + checkText, {{11, u' '}, {8, u'.'}, {5, u' '}, {2, u'.'}});
}

Text LeitcodeRenderer::ValidateData(const Text& text) const { return FitDigits(text, 13); }

Text LeitcodeRenderer::ComposeText(const Text& data, const Text& checkText) const {
  return Group(data + checkText, {{13, u' '}, {11, u'.'}, {8, u'.'}, {5, u'.'}});
}

}  // namespace korvo::generator
