#include "scanner/linear/readers/ean_upc_readers.h"

#include <algorithm>
#include <string>

#include "scanner/linear/matching/linear_scan_engine.h"
#include "scanner/linear/readers/ean13_reader.h"
#include "symbology/check_characters.h"
#include "symbology/upce.h"

namespace korvo::scanner {
namespace {

using symbology::kEanDigits;

char16_t Digit(int value) { return static_cast<char16_t>(u'0' + value % 10); }

void ToDigits(Text& codes) { std::ranges::transform(codes, codes.begin(), Digit); }

// Takes the 0 off that left digits all in number set A stand for. False for other number sets.
bool ClassifyParity(DecodeResult& candidate) {
  if (!candidate.storedText.starts_with(u'0')) return false;
  candidate.storedText.erase(0, 1);
  return true;
}

// The number sets of the six digits tell the check digit and the number system, which goes before
// them. False where they have no meaning.
bool DeduceCheckDigit(DecodeResult& candidate) {
  std::string sets, exchanged;
  for (const char16_t code : candidate.storedText) {
    sets += "AB"[code / 10];
    exchanged += "BA"[code / 10];
  }
  ToDigits(candidate.storedText);
  for (const auto& [system, parity] : {std::pair{u'0', sets}, {u'1', exchanged}}) {
    const auto known = std::ranges::find(symbology::kUpceParity, parity);
    if (known == std::end(symbology::kUpceParity)) continue;
    candidate.storedText.insert(0, 1, system);
    candidate.checkText = Digit(static_cast<int>(known - std::begin(symbology::kUpceParity)));
    return true;
  }
  return false;
}

// The check digit is that of the UPC-A number.
bool VerifyCheckDigit(const DecodeResult& candidate) {
  const Text number = symbology::ExpandToUpca(candidate.storedText);
  return !number.empty() && symbology::GtinCheck(number) == candidate.checkText;
}

}  // namespace

const EanUpcSymbology& Ean8Symbology::Instance() {
  static const EanUpcSymbology symbology({.readType = BarCodeReadType::EAN8,
                                          .quietZoneRatio = 4,
                                          .characterCount = 8,
                                          .leastCertainty = 12},
                                         BarPatternList(kEanDigits),
                                         BarPatternList(kEanDigits, 10));
  return symbology;
}

DecodeResultList Ean8Reader::Read(ScanLine& line) {
  DecodeResultList found = LinearScanEngine::Scan(line, Ean8Symbology::Instance());
  for (DecodeResult& result : found) ToDigits(result.storedText);
  return Ean13Reader::KeepVerified(std::move(found));
}

const EanUpcSymbology& UpcaSymbology::Instance() {
  static const EanUpcSymbology symbology(BarCodeReadType::UPCA, Ean13Symbology::Instance());
  return symbology;
}

DecodeResultList UpcaReader::Read(ScanLine& line) {
  DecodeResultList found = Ean13Reader::ScanAndDeduce(line, UpcaSymbology::Instance());
  std::erase_if(found, [](DecodeResult& result) { return !ClassifyParity(result); });
  return Ean13Reader::KeepVerified(std::move(found));
}

const MultiWidthSymbology& UpceSymbology::Instance() {
  // Half an EAN-13 symbol looks the same, but for a space of up to four modules behind it.
  static const MultiWidthSymbology symbology(
      {.readType = BarCodeReadType::UPCE,
       .quietZoneRatio = 6,
       .characterCount = 6,
       .beginWithSpace = true,
       .leastCertainty = 12},
      {{symbology::kEanGuard, 256}}, {{symbology::kUpceEndGuard, 257}}, EanDigitsOfBothSets());
  return symbology;
}

DecodeResultList UpceReader::Read(ScanLine& line) {
  DecodeResultList found;
  for (DecodeResult& result : LinearScanEngine::Scan(line, UpceSymbology::Instance())) {
    if (DeduceCheckDigit(result) && VerifyCheckDigit(result)) found.push_back(std::move(result));
  }
  return found;
}

}  // namespace korvo::scanner
