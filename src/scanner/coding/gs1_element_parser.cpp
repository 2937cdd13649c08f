/*
 * Splits GS1 data into identifiers and values and writes each identifier in brackets. Parse takes
 * one element off the front of the rest in each turn, with FindEntry telling which identifier it
 * is and ValueOf how far its value goes. ShowFnc1 stands apart and only replaces separators.
 */
#include "scanner/coding/gs1_element_parser.h"

#include <algorithm>
#include <optional>

#include "symbology/function_characters.h"
#include "symbology/gs1.h"

namespace korvo::scanner {

namespace {

using symbology::kFnc1;

struct KnownIdentifier {
  TextView aiText;
  symbology::Gs1AiEntry entry;
};

// The application identifier that `data` begins with.
std::optional<KnownIdentifier> FindEntry(TextView data) {
  const TextView identifier = data.substr(0, symbology::Gs1IdentifierLength(data));
  if (identifier.empty()) return std::nullopt;
  return KnownIdentifier{identifier, *symbology::FindGs1Identifier(identifier)};
}

// The data of a fixed length, or all up to the next separator.
TextView ValueOf(const symbology::Gs1AiEntry& entry, TextView data) {
  // Without a further separator find gives npos, and substr then takes all that is left.
  return data.substr(0, entry.IsFixed() ? entry.maxLength : data.find(kFnc1));
}

}  // namespace

Gs1Text Gs1ElementParser::Parse(const Text& data) {
  if (!data.starts_with(kFnc1)) return {data, false};
  Text text;
  TextView rest = data;
  while (!rest.empty()) {
    // ValueOf leaves the separator standing, so it is dropped here before the next identifier.
    if (rest.starts_with(kFnc1)) rest.remove_prefix(1);
    const auto known = FindEntry(rest);
    if (!known) return {text + Text(rest), false};
    const auto& [identifier, entry] = *known;
    rest.remove_prefix(identifier.size());
    const TextView value = ValueOf(entry, rest);
    const bool isCut = value.size() < static_cast<size_t>(entry.maxLength);
    // A broken fixed value gives up the elements already written, too, unlike an unknown
    // identifier.
    if (entry.IsFixed() && (isCut || value.find(kFnc1) != TextView::npos)) return {data, false};
    text.append(u"(").append(identifier).append(u")").append(value);
    rest.remove_prefix(value.size());
  }
  return {text, true};
}

Text ShowFnc1(Text text, TextView mark) {
  if (text.starts_with(kFnc1)) text.replace(0, 1, mark);
  std::ranges::replace(text, kFnc1, symbology::kGroupSeparator);
  return text;
}

}  // namespace korvo::scanner
