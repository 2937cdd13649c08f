/*
 * Composes the text shown with the two parcel codes, by putting separators into the digits and
 * their check digit.
 */
#include "generator/postal/deutsche_post_renderers.h"

#include <initializer_list>

namespace korvo::generator {
namespace {

struct Separator {
  size_t position;
  char16_t character;
};

// From the last position to the first.
Text Group(Text digits, std::initializer_list<Separator> separators) {
  // Going backwards keeps the positions still to come valid; each counts digits alone and must not
  // exceed their number.
  for (const Separator& s : separators) digits.insert(s.position, 1, s.character);
  return digits;
}

}  // namespace

Text IdentcodeRenderer::ComposeText(const Text& data, const Text& checkText) const {
  return Group(data + checkText, {{11, u' '}, {8, u'.'}, {5, u' '}, {2, u'.'}});
}

Text LeitcodeRenderer::ComposeText(const Text& data, const Text& checkText) const {
  return Group(data + checkText, {{13, u' '}, {11, u'.'}, {8, u'.'}, {5, u'.'}});
}

}  // namespace korvo::generator
