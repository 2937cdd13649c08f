/*
 * Reads EAN-13 in three steps: the engine finds twelve characters, their number sets yield the
 * leading digit, and the check digit is verified and split off. KeepVerified works on plain
 * digits, so it has to follow ScanAndDeduce, which turns the codes into them. A candidate that
 * fails a step is erased.
 */
#include "scanner/linear/readers/ean13_reader.h"

#include <algorithm>

#include "scanner/linear/matching/linear_scan_engine.h"
#include "symbology/check_characters.h"

namespace korvo::scanner {
namespace {

// Puts the digits in place of the codes; false where the number sets tell no first digit.
bool DeduceLeadingDigit(DecodeResult& candidate) {
  // Left codes 0, 11, 2, 3, 14, 15 give ABAABB, entry 4 of the parity table, so the number begins
  // with 4012345. Right codes, such as 26 for 6, add digits only, as the second half of the sets
  // is cut off.
  std::string sets;
  Text digits;
  for (const char16_t code : candidate.storedText) {
    sets += "ABC"[code / 10];
    digits += static_cast<char16_t>(u'0' + code % 10);
  }
  sets.resize(sets.size() / 2);
  const auto leading = std::ranges::find(symbology::kEan13Parity, sets);
  if (leading == std::end(symbology::kEan13Parity)) return false;
  const auto digit = leading - std::begin(symbology::kEan13Parity);
  candidate.storedText = static_cast<char16_t>(u'0' + digit) + digits;
  return true;
}

}  // namespace

BarPatternList EanDigitsOfBothSets() {
  BarPatternList digits(symbology::kEanDigits);
  for (uint16_t digit = 0; digit < 10; ++digit) {
    digits.push_back(
        {symbology::Reversed(symbology::kEanDigits[digit]), static_cast<uint16_t>(10 + digit)});
  }
  return digits;
}

const EanUpcSymbology& Ean13Symbology::Instance() {
  // Twelve characters are drawn, the thirteenth digit is implied. Set C has the widths of set A
  // with bars and spaces exchanged, so one table serves both.
  static const EanUpcSymbology symbology(
      {.readType = BarCodeReadType::EAN13, .quietZoneRatio = 2, .characterCount = 12},
      EanDigitsOfBothSets(), BarPatternList(symbology::kEanDigits, 20));
  return symbology;
}

DecodeResultList Ean13Reader::ScanAndDeduce(ScanLine& line, const EanUpcSymbology& symbology) {
  DecodeResultList candidates = LinearScanEngine::Scan(line, symbology);
  std::erase_if(candidates, [](DecodeResult& c) { return !DeduceLeadingDigit(c); });
  return candidates;
}

bool Ean13Reader::VerifyCheckDigit(DecodeResult& candidate) {
  const char16_t check = candidate.storedText.back();
  const TextView digits = TextView(candidate.storedText).substr(0, candidate.storedText.size() - 1);
  // A failing candidate is left as it was; a passing one ends up a digit shorter.
  if (symbology::GtinCheck(digits) != Text(1, check)) return false;
  candidate.checkText = check;
  candidate.storedText.pop_back();
  return true;
}

DecodeResultList Ean13Reader::KeepVerified(DecodeResultList candidates) {
  std::erase_if(candidates, [](DecodeResult& candidate) { return !VerifyCheckDigit(candidate); });
  return candidates;
}

DecodeResultList Ean13Reader::Read(ScanLine& line) {
  return KeepVerified(ScanAndDeduce(line, Ean13Symbology::Instance()));
}

}  // namespace korvo::scanner
