#include "scanner/linear/readers/supplement_reader.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string>

#include "scanner/linear/matching/linear_scan_engine.h"
#include "scanner/linear/readers/ean13_reader.h"
#include "scanner/linear/readers/ean_upc_readers.h"

namespace korvo::scanner {
namespace {

MultiWidthSymbology MakeSymbology(int digits, float quietZone, float leastCertainty) {
  BarPatternList last = EanDigitsOfBothSets(), parted = last;
  for (BarPattern& digit : parted) {
    digit.widths = digit.widths << 8 | symbology::kSupplementDelineator;
  }
  return {{.readType = BarCodeReadType::Supplement,
           .quietZoneRatio = quietZone,
           .characterCount = digits - 1,
           .beginWithSpace = true,
           .leastCertainty = leastCertainty},
          {{symbology::kSupplementStart, 128}},
          std::move(last),
          std::move(parted)};
}

// Where nothing beside the bars tells that they are an add-on, they must look more like one: a
// quarter of all misread pairs have number sets that fit them.
const MultiWidthSymbology& AloneOf(const MultiWidthSymbology& symbology) {
  static const MultiWidthSymbology two = MakeSymbology(2, 6, 20), five = MakeSymbology(5, 6, 0);
  return &symbology == &SupplementSymbology::TwoDigits() ? two : five;
}

// The symbols of the line that may have add-ons, and how many modules they have.
struct Carriers {
  DecodeResultList symbols;
  int modules;
};
std::array<Carriers, 3> CarriersOn(ScanLine& line) {
  return {{{LinearScanEngine::Scan(line, Ean13Symbology::Instance()), 95},
           {LinearScanEngine::Scan(line, Ean8Symbology::Instance()), 67},
           {LinearScanEngine::Scan(line, UpceSymbology::Instance()), 51}}};
}

// Whether the last bars before the add-on are those of a carrier whose modules are as large.
bool StandsBehind(const Carriers& carriers, const ScanLine& line, const DecodeResult& addOn) {
  const auto moduleOf = [&](const DecodeResult& r, int modules) {
    return static_cast<float>(line.Offset(r.endRun + 1) - line.Offset(r.startRun)) / modules;
  };
  const bool hasTwoDigits = addOn.storedText.size() == 1;  // but for the last one
  const float module = moduleOf(addOn, hasTwoDigits ? 20 : 47);
  return std::ranges::any_of(carriers.symbols, [&](const DecodeResult& symbol) {
    const float difference = moduleOf(symbol, carriers.modules) - module;
    return symbol.endRun + 2 == addOn.startRun && std::abs(difference) < module / 4;
  });
}

bool IsAddOn(ScanLine& line, const DecodeResult& result, const MultiWidthSymbology& symbology) {
  // A bar at the border may be cut.
  if (line.GetRuns()[result.endRun + 1] == 0) return false;
  const auto isCarried = [&](const Carriers& carriers) {
    return StandsBehind(carriers, line, result);
  };
  if (std::ranges::any_of(CarriersOn(line), isCarried)) return true;
  // Blur makes a few bars of anything.
  if (line.IsBlurred()) return false;
  const DecodeResultList alone = LinearScanEngine::Scan(line, AloneOf(symbology));
  return std::ranges::find(alone, result.startRun, &DecodeResult::startRun) != alone.end();
}

Text DigitsToText(TextView codes) {
  Text text;
  for (const char16_t code : codes) text += static_cast<char16_t>(u'0' + code % 10);
  return text;
}

std::string SetsOf(TextView codes) {
  std::string sets;
  for (const char16_t code : codes) sets += "AB"[code / 10];
  return sets;
}

void AddAddOns(ScanLine& line, const MultiWidthSymbology& symbology, DecodeResultList& found) {
  for (DecodeResult& result : LinearScanEngine::Scan(line, symbology)) {
    if (!IsAddOn(line, result, symbology)) continue;
    const Text codes = result.storedText + static_cast<char16_t>(result.stopCharacter);
    result.storedText = DigitsToText(codes);
    if (SetsOf(codes) != symbology::SupplementParity(result.storedText)) continue;
    found.push_back(std::move(result));
  }
}

}  // namespace

const MultiWidthSymbology& SupplementSymbology::TwoDigits() {
  static const MultiWidthSymbology symbology = MakeSymbology(2, 3, 0);
  return symbology;
}

const MultiWidthSymbology& SupplementSymbology::FiveDigits() {
  static const MultiWidthSymbology symbology = MakeSymbology(5, 3, 0);
  return symbology;
}

DecodeResultList SupplementReader::Read(ScanLine& line) {
  const auto isThere = [](const Carriers& carriers) { return !carriers.symbols.empty(); };
  if (line.IsBlurred() && std::ranges::none_of(CarriersOn(line), isThere)) return {};
  DecodeResultList found;
  AddAddOns(line, SupplementSymbology::TwoDigits(), found);
  AddAddOns(line, SupplementSymbology::FiveDigits(), found);
  return found;
}

}  // namespace korvo::scanner
