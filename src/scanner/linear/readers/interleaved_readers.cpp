/*
 * Reads Interleaved 2 of 5 and the kinds built on it, which share its bars and differ in length,
 * check digit and reported type. Candidates scans a line and turns each pair code into two digits;
 * the readers then filter or relabel the results. Lengths are therefore counted in digits, after
 * that conversion, and are even.
 */
#include "scanner/linear/readers/interleaved_readers.h"

#include "scanner/linear/matching/check_character.h"
#include "scanner/linear/matching/linear_scan_engine.h"

namespace korvo::scanner {
namespace {

using symbology::kTwoOfFive;

// Outside the pair codes 0 to 99, so that guards and data stay distinct.
constexpr uint16_t kStart = 256, kStop = 257;

// The line's symbols, their pairs turned into digits.
DecodeResultList Candidates(ScanLine& line, const TwoWidthSymbology& symbology) {
  DecodeResultList candidates = LinearScanEngine::Scan(line, symbology);
  for (DecodeResult& candidate : candidates) {
    candidate.storedText = Interleaved2of5Reader::PairsToDigits(candidate.storedText);
  }
  return candidates;
}

DecodeResultList ReadAll(ScanLine& line, BarCodeReadType type) {
  DecodeResultList found = Candidates(line, Interleaved2of5Symbology::Instance());
  // Nothing is dropped or verified here; callers that want a check add KeepChecked.
  for (DecodeResult& result : found) result.readType = type;
  return found;
}

// Symbols of other lengths stay what they are.
DecodeResultList ReadOfLength(ScanLine& line, BarCodeReadType type, size_t digits) {
  DecodeResultList found = Candidates(line, Interleaved2of5Symbology::Instance());
  std::erase_if(found, [&](DecodeResult& result) {
    // Kept with the type the scan gave it. A symbol of the right length gets the new type before
    // its check is verified, and is dropped if that fails, not returned as plain Interleaved 2 of
    // 5.
    if (result.storedText.size() != digits) return false;
    result.readType = type;
    return !VerifyCheckCharacter(result);
  });
  return found;
}

}  // namespace

const TwoWidthSymbology& Interleaved2of5Symbology::Instance() {
  // The lambda runs once, on first use, and builds a pattern for each of the 100 pairs.
  static const TwoWidthSymbology symbology = [] {
    BarPatternList pairs;
    for (uint16_t pair = 0; pair < 100; ++pair) {
      // The first digit is drawn in the bars and the second in the spaces between them: pair 42
      // interleaves the patterns of 4 and 2.
      pairs.push_back({symbology::Interleaved(kTwoOfFive[pair / 10], kTwoOfFive[pair % 10]), pair});
    }
    return TwoWidthSymbology({.readType = BarCodeReadType::Interleaved2of5, .quietZoneRatio = 6},
                             {{symbology::kInterleavedStart, kStart}},
                             {{symbology::kInterleavedStop, kStop}}, std::move(pairs));
  }();
  return symbology;
}

const TwoWidthSymbology& Itf14Symbology::Instance() {
  static const TwoWidthSymbology symbology(BarCodeReadType::ITF14,
                                           Interleaved2of5Symbology::Instance());
  return symbology;
}

const TwoWidthSymbology& Itf6Symbology::Instance() {
  static const TwoWidthSymbology symbology(BarCodeReadType::ITF6,
                                           Interleaved2of5Symbology::Instance());
  return symbology;
}

Text Interleaved2of5Reader::PairsToDigits(TextView pairs) {
  Text digits;
  for (const char16_t pair : pairs) {
    // Code 7 becomes 07, so leading zeros survive. Codes must stay below 100, or the first
    // character would be no digit.
    digits += static_cast<char16_t>(u'0' + pair / 10);
    digits += static_cast<char16_t>(u'0' + pair % 10);
  }
  return digits;
}

DecodeResultList Interleaved2of5Reader::Read(ScanLine& line) {
  return ReadAll(line, BarCodeReadType::Interleaved2of5);
}

DecodeResultList Itf14Reader::Read(ScanLine& line) {
  // One in ten of all other symbols ends in a digit that happens to be right.
  DecodeResultList found = Candidates(line, Itf14Symbology::Instance());
  // Seven pairs. Unlike in ReadOfLength, symbols of other lengths are dropped.
  std::erase_if(found, [](const DecodeResult& result) { return result.storedText.size() != 14; });
  return KeepChecked(std::move(found));
}

DecodeResultList Itf6Reader::Read(ScanLine& line) {
  DecodeResultList found = Candidates(line, Itf6Symbology::Instance());
  // Three pairs; the length is all that is tested here.
  std::erase_if(found, [](const DecodeResult& result) { return result.storedText.size() != 6; });
  return found;
}

DecodeResultList DeutschePostIdentcodeReader::Read(ScanLine& line) {
  return ReadOfLength(line, BarCodeReadType::DeutschePostIdentcode, 12);
}

DecodeResultList DeutschePostLeitcodeReader::Read(ScanLine& line) {
  return ReadOfLength(line, BarCodeReadType::DeutschePostLeitcode, 14);
}

DecodeResultList ItalianPost25Reader::Read(ScanLine& line) {
  return ReadAll(line, BarCodeReadType::ItalianPost25);
}

DecodeResultList OpcReader::Read(ScanLine& line) {
  // Relabelled first, so KeepChecked gets the results as OPC; no length is tested here.
  return KeepChecked(ReadAll(line, BarCodeReadType::OPC));
}

}  // namespace korvo::scanner
