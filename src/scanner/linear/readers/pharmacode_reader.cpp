#include "scanner/linear/readers/pharmacode_reader.h"

#include <algorithm>
#include <optional>
#include <string>

#include "scanner/linear/readers/patch_code_reader.h"

namespace korvo::scanner {

const BarsOnlySymbology& PharmacodeSymbology::Instance() {
  static constexpr BarsOnlySymbology kSymbology{.readType = BarCodeReadType::Pharmacode,
                                                .minBars = 3,
                                                .maxBars = 16,
                                                .quietZoneRatio = kQuietZone};
  return kSymbology;
}

Text PharmacodeSymbology::BarsToText(TextView bars) {
  int64_t number = 0;
  for (const char16_t bar : bars) number = 2 * number + (bar == u'W' ? 2 : 1);
  return FromUtf8(std::to_string(number));
}

DecodeResultList PharmacodeReader::Read(ScanLine& line) {
  if (line.lineNumber < 0 || line.IsTurned()) return {};
  DecodeResultList found = BarsOnlyScanEngine::Scan(line, PharmacodeSymbology::Instance());
  // Thick ink makes one look like the other, which is the rarer by far to have such bars.
  std::erase_if(found, [&](const DecodeResult& result) {
    return PatchCodeReader::IsSymbol(line, result.startRun, result.endRun);
  });
  for (DecodeResult& result : found) {
    result.storedText = PharmacodeSymbology::BarsToText(result.storedText);
  }
  return found;
}

std::optional<float> PharmacodeReader::WidthOfAlikeBars(ScanLine& line, TextView number) {
  constexpr int kMany = 9;             // bars, of which the inner ones tell enough
  constexpr float kMostUneven = 1.5f;  // wide bars are three times as wide as narrow ones
  const DecodeResultList found = Read(line);
  const auto symbol = std::ranges::find(found, number, &DecodeResult::Text);
  if (symbol == found.end()) return 0;
  // What is left of a cut one may look narrow.
  const int cut = symbol->endRun - symbol->startRun >= 2 * kMany ? 2 : 0;
  const int first = symbol->startRun + cut, last = symbol->endRun - cut;
  float narrowest = line.WidthOf(first, first), widest = narrowest, sum = 0;
  for (int bar = first; bar <= last; bar += 2) {
    const float width = line.WidthOf(bar, bar);
    narrowest = std::min(narrowest, width);
    widest = std::max(widest, width);
    sum += width;
  }
  if (widest > kMostUneven * narrowest) return std::nullopt;
  const auto spaces = static_cast<float>((last - first) / 2);
  return sum / (spaces + 1) / ((line.WidthOf(first, last) - sum) / spaces);
}

}  // namespace korvo::scanner
