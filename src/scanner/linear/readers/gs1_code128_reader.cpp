/*
 * Reads Code 128 symbols as GS1 element strings and types each by its elements, falling back to
 * plain Code 128 text where the parser finds no GS1 data.
 */
#include "scanner/linear/readers/gs1_code128_reader.h"

#include "scanner/coding/gs1_element_parser.h"
#include "scanner/linear/readers/code128_reader.h"

namespace korvo::scanner {
namespace {

using enum BarCodeReadType;

BarCodeReadType TypeOf(const Text& elements, BarCodeReadType asked) {
  // Four characters for the bracketed identifier, then 14 or 18 digits. The exact length rules out
  // a second element behind the first.
  constexpr size_t kGtin = 18, kContainer = 22;  // with the identifier in brackets
  if (elements.size() == kContainer && elements.starts_with(u"(00)")) return SSCC18;
  if (elements.size() != kGtin || !elements.starts_with(u"(01)")) return GS1Code128;
  // The mask must be SCC14 alone or hold all types; SCC14 with just some others gives EAN14.
  const bool isAll = (asked & AllSupportedTypes) == AllSupportedTypes;
  return asked == SCC14 || isAll ? SCC14 : EAN14;
}

}  // namespace

const MultiWidthSymbology& Gs1Code128Symbology::Instance() {
  static const MultiWidthSymbology symbology(GS1Code128, Code128Symbology::Instance());
  return symbology;
}

DecodeResultList Gs1Code128FamilyReader::Read(ScanLine& line) {
  const auto& symbology = Gs1Code128Symbology::Instance();
  DecodeResultList found;
  for (DecodeResult& result : Code128Reader::CollectCandidates(line, symbology)) {
    auto [text, isGs1] = Gs1ElementParser::Parse(result.storedText);
    // TypeOf has to see the text before the next statement moves it away.
    result.readType = isGs1 ? TypeOf(text, line.Context().ReadTypeMask()) : Code128;
    result.storedText = isGs1 ? std::move(text) : Code128Reader::ApplyFnc1Rule(result.storedText);
    if (!result.storedText.empty()) found.push_back(std::move(result));
  }
  return found;
}

}  // namespace korvo::scanner
