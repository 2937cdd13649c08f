#include "scanner/linear/readers/pharmacode_reader.h"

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

bool PharmacodeSymbology::AreBarsAlike(TextView number) {
  constexpr size_t kMany = 9;
  std::string bars;
  for (int64_t rest = std::stoll(ToUtf8(number)); rest > 0; rest = (rest - 1) / 2) {
    bars += rest % 2 == 1 ? 'N' : 'W';
  }
  // What is left of a wide one may look narrow.
  if (bars.size() >= kMany && bars[1] == 'W') bars = bars.substr(1, bars.size() - 2);
  return bars.find_first_not_of(bars[0]) == std::string::npos;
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

}  // namespace korvo::scanner
