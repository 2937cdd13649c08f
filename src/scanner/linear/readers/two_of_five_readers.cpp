/*
 * Reads the 2 of 5 family and MSI from a line. Each symbology is a table of patterns, built at the
 * first call of its Instance() and shared from then on. The readers pass it to ReadDigits, which
 * scans the line and drops symbols whose outer bars look cut. IATA and Matrix 2 of 5 then filter
 * what is left once more.
 */
#include "scanner/linear/readers/two_of_five_readers.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>

#include "scanner/linear/matching/check_character.h"
#include "scanner/linear/matching/linear_scan_engine.h"

namespace korvo::scanner {
namespace {

using symbology::WithNarrowSpaces;

// Above the codes of the digits, which are their characters, so a guard can't be taken for one.
constexpr uint16_t kStart = 256, kStop = 257;

// A narrow space behind each bar, but for the last one of the symbol.
TwoWidthSymbology BarsOnly(BarCodeReadType type, symbology::Widths start, symbology::Widths stop) {
  BarPatternList digits(symbology::kTwoOfFive, u'0');
  for (BarPattern& digit : digits) digit.widths = WithNarrowSpaces(digit.widths);
  // An element takes four bits: the shift drops the space behind the last bar, where the quiet
  // zone begins. The start pattern keeps its own, which parts it from the first digit.
  return TwoWidthSymbology({.readType = type, .quietZoneRatio = 6},
                           {{WithNarrowSpaces(start), kStart}},
                           {{WithNarrowSpaces(stop) >> 4, kStop}}, std::move(digits));
}

// Whether the first bar or the last is narrower than all others: something hides a part of it, and
// perhaps more bars behind it. Rounding takes a pixel, but then not from these alone.
bool EndsWithinABar(const ScanLine& line, const DecodeResult& result) {
  constexpr int kLeastPart = 70;  // percent; by sharp
  // The runs between the first and the last bar. They begin with a space, so bars have odd
  // indices: for startRun 1 and endRun 9 these are runs 2 to 8, with bars at 3, 5 and 7.
  const std::span inner =
      std::span(line.GetRuns()).subspan(result.startRun + 1, result.endRun - result.startRun - 1);
  int narrowest = std::numeric_limits<int>::max();
  for (size_t i = 1; i < inner.size(); i += 2) narrowest = std::min<int>(narrowest, inner[i]);
  // Must come before the remainder below, which would divide by zero.
  if (narrowest == 0) return false;
  // Where each run is a multiple of the narrowest bar, rounding has left no trace, and the outer
  // bars get no allowance.
  const bool isRounded = line.IsWholePixels() &&
                         std::ranges::any_of(inner, [&](int run) { return run % narrowest != 0; });
  const int outermost = std::min(line.GetRuns()[result.startRun], line.GetRuns()[result.endRun]) +
                        (isRounded ? ScanLine::kPartsOfPixel : 0);
  // With a narrowest bar of 200 parts, an outer one of 130 is cut (13000 < 14000) and one of 140
  // is not. If rounded, one pixel beside bars of two counts as two and passes.
  return 100 * outermost < kLeastPart * narrowest;
}

// Whether the wide bars of both guards differ. On a short symbol neither tilt nor rounding does
// that: it is a digit that something has cut from the rest.
bool HasUnlikeGuards(const ScanLine& line, const DecodeResult& result) {
  constexpr size_t kShort = 3;      // digits
  constexpr int kStopElements = 5;  // the first one is the wide bar
  if (result.Text().size() > kShort) return false;
  const float start = line.WidthOf(result.startRun, result.startRun);
  // With endRun 20 the stop pattern is runs 16 to 20, and its wide bar is run 16.
  const int wide = result.endRun + 1 - kStopElements;
  // The limit grows with the symbol: a module of 4 allows a difference of 3.
  return std::abs(start - line.WidthOf(wide, wide)) > 1 + result.module / 2;
}

DecodeResultList ReadDigits(ScanLine& line, const TwoWidthSymbology& symbology) {
  DecodeResultList found = LinearScanEngine::Scan(line, symbology);
  std::erase_if(found, [&](const DecodeResult& result) { return EndsWithinABar(line, result); });
  return found;
}

}  // namespace

const TwoWidthSymbology& Standard2of5Symbology::Instance() {
  static const TwoWidthSymbology symbology = BarsOnly(
      BarCodeReadType::Standard2of5, symbology::kStandard2of5Start, symbology::kStandard2of5Stop);
  return symbology;
}

const TwoWidthSymbology& Iata2of5Symbology::Instance() {
  static const TwoWidthSymbology symbology =
      BarsOnly(BarCodeReadType::IATA2of5, symbology::kIata2of5Start, symbology::kIata2of5Stop);
  return symbology;
}

const TwoWidthSymbology& Matrix2of5Symbology::Instance() {
  // Unlike in BarsOnly, the patterns are used as they are. They begin and end with a bar, so the
  // space between two characters belongs to neither, and gapAfter provides for it.
  static const TwoWidthSymbology symbology({.readType = BarCodeReadType::Matrix2of5,
                                            .quietZoneRatio = 6,
                                            .minWidthRatio = 2,
                                            .maxWidthRatio = 6,
                                            .gapAfter = 1},
                                           {{symbology::kMatrix2of5Guard, kStart}},
                                           {{symbology::kMatrix2of5Guard, kStop}},
                                           BarPatternList(symbology::kTwoOfFive, u'0'));
  return symbology;
}

const TwoWidthSymbology& MsiSymbology::Instance() {
  static const TwoWidthSymbology symbology = [] {
    BarPatternList digits;
    for (int digit = 0; digit < 10; ++digit) {
      symbology::Widths widths = 0;
      // From the highest bit down, each adds a bar and a space, eight bits of widths. Digit 6 is
      // 0110 and takes kMsiBits 0, 1, 1, 0; the eight elements fill 32 bits, which Widths has to
      // hold.
      for (int bit = 3; bit >= 0; --bit)
        widths = widths << 8 | symbology::kMsiBits[digit >> bit & 1];
      digits.push_back({widths, static_cast<uint16_t>(u'0' + digit)});
    }
    return TwoWidthSymbology(
        {.readType = BarCodeReadType::MSI, .quietZoneRatio = 6, .maxWidthRatio = 3.2f},
        {{symbology::kMsiStart, kStart}}, {{symbology::kMsiStop, kStop}}, std::move(digits));
  }();
  return symbology;
}

DecodeResultList Standard2of5Reader::Read(ScanLine& line) {
  return ReadDigits(line, Standard2of5Symbology::Instance());
}

DecodeResultList Iata2of5Reader::Read(ScanLine& line) {
  return KeepChecked(ReadDigits(line, Iata2of5Symbology::Instance()));
}

DecodeResultList Matrix2of5Reader::Read(ScanLine& line) {
  DecodeResultList found = ReadDigits(line, Matrix2of5Symbology::Instance());
  // Guards can be compared here because start and stop are the same pattern, kMatrix2of5Guard. The
  // other symbologies have a different one at each end.
  std::erase_if(found, [&](const DecodeResult& result) { return HasUnlikeGuards(line, result); });
  return found;
}

DecodeResultList MsiReader::Read(ScanLine& line) {
  return ReadDigits(line, MsiSymbology::Instance());
}

}  // namespace korvo::scanner
