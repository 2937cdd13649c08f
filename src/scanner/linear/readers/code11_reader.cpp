#include "scanner/linear/readers/code11_reader.h"

#include "scanner/linear/matching/linear_scan_engine.h"
#include "symbology/check_characters.h"

namespace korvo::scanner {
namespace {

bool VerifyCheckCharacters(DecodeResult& candidate) {
  const size_t checks = candidate.storedText.size() > 10 ? 2 : 1;
  if (candidate.storedText.size() <= checks) return false;
  const Text data = candidate.storedText.substr(0, candidate.storedText.size() - checks);
  for (const int modulus : {9, 11}) {
    const Text check = symbology::Code11CheckBy(modulus, data);
    if (candidate.storedText != data + check) continue;
    candidate.checkText = check;
    candidate.storedText = data;
    return true;
  }
  return false;
}

}  // namespace

const TwoWidthSymbology& Code11Symbology::Instance() {
  static const TwoWidthSymbology symbology(
      {.readType = BarCodeReadType::Code11,
       .quietZoneRatio = 6,
       .minWidthRatio = 1.7f,
       .maxWidthRatio = 3.2f,
       .gapAfter = 1},
      {{symbology::kCode11Guard, 0}}, {{symbology::kCode11Guard, 0}},
      BarPatternList(std::span(symbology::kCode11).first(symbology::kCode11Alphabet.size()),
                     symbology::kCode11Alphabet));
  return symbology;
}

DecodeResultList Code11Reader::Read(ScanLine& line) {
  DecodeResultList found = LinearScanEngine::Scan(line, Code11Symbology::Instance());
  if (line.Context().Settings().checkMode != CheckMode::None) {
    std::erase_if(found, [](DecodeResult& result) { return !VerifyCheckCharacters(result); });
  }
  return found;
}

}  // namespace korvo::scanner
