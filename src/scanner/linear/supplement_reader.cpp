/*
 * Reads two- and five-digit supplements by running the scan engine over a line once for each
 * length. The engine yields codes that hold both a digit and its number set; the digits become the
 * text, and the sets must fit the parity that text calls for, unless checks are off.
 */
#include "scanner/linear/supplement_reader.h"

#include <string>

#include "scanner/linear/ean13_reader.h"
#include "scanner/linear/linear_scan_engine.h"

namespace korvo::scanner {
namespace {

MultiWidthSymbology MakeSymbology(int digits) {
  BarPatternList last = EanDigitsOfBothSets(), parted = last;
  for (BarPattern& digit : parted) {
    // The delineator fills the low eight bits, so each digit but the last is matched together with
    // it.
    digit.widths = digit.widths << 8 | symbology::kSupplementDelineator;
  }
  return {{.readType = BarCodeReadType::Supplement,
           .quietZoneRatio = 6,
           .characterCount = digits - 1,
           .beginWithSpace = true,
           // A quarter of all misread pairs have number sets that fit them.
           .leastCertainty = digits == 2 ? 20.f : 0},
          {{symbology::kSupplementStart, 128}},
          std::move(last),
          std::move(parted)};
}

Text DigitsToText(TextView codes) {
  Text text;
  // Code 13 becomes the digit 3: the tens only tell the set.
  for (const char16_t code : codes) text += static_cast<char16_t>(u'0' + code % 10);
  return text;
}

std::string SetsOf(TextView codes) {
  std::string sets;
  // Codes must stay below 20: 3 gives A, 13 gives B.
  for (const char16_t code : codes) sets += "AB"[code / 10];
  return sets;
}

void ReadDigits(ScanLine& line, const MultiWidthSymbology& symbology) {
  const bool verify = line.Context().Settings().checkMode != CheckMode::None;
  for (DecodeResult& result : LinearScanEngine::Scan(line, symbology)) {
    // The last digit arrives as the stop character, since characterCount is one less than the
    // digits.
    const Text codes = result.storedText + static_cast<char16_t>(result.stopCharacter);
    result.storedText = DigitsToText(codes);
    if (verify && SetsOf(codes) != symbology::SupplementParity(result.storedText)) continue;
    line.Report(std::move(result));
  }
}

}  // namespace

const MultiWidthSymbology& SupplementSymbology::TwoDigits() {
  static const MultiWidthSymbology symbology = MakeSymbology(2);
  return symbology;
}

const MultiWidthSymbology& SupplementSymbology::FiveDigits() {
  static const MultiWidthSymbology symbology = MakeSymbology(5);
  return symbology;
}

void SupplementReader::Read(ScanLine& line) {
  ReadDigits(line, SupplementSymbology::TwoDigits());
  ReadDigits(line, SupplementSymbology::FiveDigits());
}

}  // namespace korvo::scanner
