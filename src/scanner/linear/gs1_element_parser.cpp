/*
 * Splits data that begins with FNC1 into GS1 elements and writes each identifier in brackets. The
 * flag in the result tells whether all of it could be split.
 */
#include "scanner/linear/gs1_element_parser.h"

#include "symbology/function_characters.h"
#include "symbology/gs1.h"

namespace korvo::scanner {

using symbology::kFnc1;

Gs1Text Gs1ElementParser::Parse(const Text& data) {
  if (!data.starts_with(kFnc1)) return {data, false};
  Text text;
  TextView rest = data;
  while (!rest.empty()) {
    if (rest.starts_with(kFnc1)) rest.remove_prefix(1);
    const size_t length = symbology::Gs1IdentifierLength(rest);
    // Keeps the elements found so far and appends the remainder as it is, whereas a bad fixed
    // length below returns the data untouched.
    if (length == 0) return {text + Text(rest), false};
    const TextView identifier = rest.substr(0, length);
    const auto [least, most] = *symbology::FindGs1Identifier(identifier);
    rest.remove_prefix(length);
    const TextView value = rest.substr(0, least == most ? most : rest.find(kFnc1));
    const bool isFixed = least == most;
    if (isFixed &&
        (value.size() < static_cast<size_t>(most) || value.find(kFnc1) != TextView::npos)) {
      return {data, false};
    }
    text.append(u"(").append(identifier).append(u")").append(value);
    // A separator behind the value stays for the next round to skip.
    rest.remove_prefix(value.size());
  }
  return {text, true};
}

}  // namespace korvo::scanner
