/*
 * Reads EAN-8, UPC-A and UPC-E symbols. The scans give digits as codes or characters, which each
 * reader brings into the form of its type before the check digit is compared and the result
 * reported. UPC-E differs most: its number system and check digit are not printed as digits but
 * follow from the number sets of the other six.
 */
#include "scanner/linear/ean_upc_readers.h"

#include <algorithm>
#include <string>

#include "scanner/linear/ean13_reader.h"
#include "scanner/linear/linear_scan_engine.h"
#include "symbology/check_characters.h"
#include "symbology/upce.h"

namespace korvo::scanner {
namespace {

using symbology::kEanDigits;

// Codes from 10 on are digits of another number set; the remainder drops the set, so 13 becomes
// "3".
char16_t Digit(int value) { return static_cast<char16_t>(u'0' + value % 10); }

// Moves the candidate into the report, so callers must be done with it.
void ReportVerified(ScanLine& line, DecodeResult& candidate) {
  const bool verify = line.Context().Settings().checkMode != CheckMode::None;
  if (!verify || Ean13Reader::VerifyCheckDigit(candidate)) line.Report(std::move(candidate));
}

struct UpceNumber {
  Text digits;  // the six of the symbol
  char16_t system, check;
};

// The number sets of the digits tell the number system and the check digit. None where they have
// no meaning.
std::optional<UpceNumber> ToNumber(TextView codes) {
  UpceNumber number;
  std::string sets, exchanged;
  for (const char16_t code : codes) {
    // Codes 11, 12, 13, 4, 5, 6 give the digits 123456, the sets BBBAAA and, exchanged, AAABBB.
    // Codes must be below 20.
    number.digits += Digit(code);
    sets += "AB"[code / 10];
    exchanged += "BA"[code / 10];
  }
  // Number system 1 uses the patterns of system 0 with both sets exchanged, so one table serves
  // for both. The place of a pattern in it is the check digit.
  for (const auto& [system, parity] : {std::pair{u'0', sets}, {u'1', exchanged}}) {
    const auto known = std::ranges::find(symbology::kUpceParity, parity);
    if (known == std::end(symbology::kUpceParity)) continue;
    number.system = system;
    number.check = Digit(static_cast<int>(known - std::begin(symbology::kUpceParity)));
    return number;
  }
  return std::nullopt;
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

void Ean8Reader::Read(ScanLine& line) {
  for (DecodeResult& result : LinearScanEngine::Scan(line, Ean8Symbology::Instance())) {
    std::ranges::transform(result.storedText, result.storedText.begin(), Digit);
    ReportVerified(line, result);
  }
}

const EanUpcSymbology& UpcaSymbology::Instance() {
  static const EanUpcSymbology symbology(BarCodeReadType::UPCA, Ean13Symbology::Instance());
  return symbology;
}

void UpcaReader::Read(ScanLine& line) {
  for (DecodeResult& result : Ean13Reader::ScanAndDeduce(line, UpcaSymbology::Instance())) {
    // A UPC-A is an EAN-13 that begins with 0. Dropping the zero leaves the check digit valid, as
    // weights count from the right and a zero adds nothing.
    if (!result.storedText.starts_with(u'0')) continue;
    result.storedText.erase(0, 1);
    ReportVerified(line, result);
  }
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

void UpceReader::Read(ScanLine& line) {
  const bool verify = line.Context().Settings().checkMode != CheckMode::None;
  for (DecodeResult& result : LinearScanEngine::Scan(line, UpceSymbology::Instance())) {
    const auto number = ToNumber(result.storedText);
    if (!number) continue;
    if (!verify) {
      // Without verification the text is the six digits and the check digit, without the number
      // system, and the check text is left alone.
      result.storedText = number->digits + number->check;
      line.Report(std::move(result));
      continue;
    }
    result.storedText = number->system + number->digits;
    result.checkText = number->check;
    // The check digit belongs to the UPC-A number that the symbol shortens: 0123456 stands for
    // 01234500006, whose check digit is 5. Numbers without such a long form are dropped.
    const Text expanded = symbology::ExpandUpce(result.storedText);
    if (!expanded.empty() && symbology::GtinCheck(expanded) == result.checkText) {
      line.Report(std::move(result));
    }
  }
}

}  // namespace korvo::scanner
