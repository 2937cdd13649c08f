/*
 * Reads Code 128 in steps: the engine matches bars to codeword values, VerifyCheck() takes the
 * check character off, and DecodeValues() turns the rest into text. CollectCandidates() does this
 * for the symbology it is given and leaves FNC1 to its caller; Read() adds ApplyFnc1Rule().
 */
#include "scanner/linear/readers/code128_reader.h"

#include "scanner/coding/gs1_element_parser.h"
#include "scanner/linear/matching/linear_scan_engine.h"
#include "scanner/linear/readers/code128_values.h"
#include "symbology/check_characters.h"

namespace korvo::scanner {
namespace {

constexpr int kStartA = 103, kStop = 106;

// Splits the check character off.
bool VerifyCheck(DecodeResult& candidate) {
  // The start character counts in the sum: 104, 33, 34 is right, as (104 + 1 * 33) mod 103 = 34.
  Text codewords(1, candidate.startCharacter);
  codewords += candidate.storedText;
  const char16_t check = codewords.back();
  codewords.pop_back();
  if (symbology::Code128Check(codewords) != Text(1, check)) return false;
  candidate.checkText = check;
  candidate.storedText.pop_back();
  return true;
}

void DecodeValues(DecodeResult& candidate) {
  // Start characters 103, 104 and 105 become the sets 0, 1 and 2.
  Code128Values values(static_cast<Code128Set>(candidate.startCharacter - kStartA));
  candidate.storedText = values.Decode(candidate.storedText);
}

}  // namespace

const MultiWidthSymbology& Code128Symbology::Instance() {
  // Values 0 to 102 are characters, 103 to 105 start a symbol and 106 stops it. The lists keep
  // these numbers, which the check needs.
  static const std::span<const symbology::Widths> patterns(symbology::kCode128);
  static const MultiWidthSymbology symbology(
      {.readType = BarCodeReadType::Code128, .quietZoneRatio = 5, .outermostBar = 2},
      BarPatternList(patterns.subspan(kStartA, 3), kStartA),
      BarPatternList(patterns.subspan(kStop), kStop), BarPatternList(patterns.first(kStartA)));
  return symbology;
}

DecodeResultList Code128Reader::CollectCandidates(ScanLine& line,
                                                  const MultiWidthSymbology& symbology) {
  DecodeResultList candidates;
  for (DecodeResult& candidate : LinearScanEngine::Scan(line, symbology)) {
    // The check is reckoned from raw values, so it must come before DecodeValues() replaces them.
    if (!VerifyCheck(candidate)) continue;
    DecodeValues(candidate);
    if (!candidate.storedText.empty()) candidates.push_back(std::move(candidate));
  }
  return candidates;
}

Text Code128Reader::ApplyFnc1Rule(Text text) { return ShowFnc1(std::move(text), u"]C1"); }

DecodeResultList Code128Reader::Read(ScanLine& line) {
  DecodeResultList found = CollectCandidates(line, Code128Symbology::Instance());
  for (DecodeResult& result : found) result.storedText = ApplyFnc1Rule(result.storedText);
  return found;
}

}  // namespace korvo::scanner
