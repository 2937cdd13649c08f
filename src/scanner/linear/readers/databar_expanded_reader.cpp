#include "scanner/linear/readers/databar_expanded_reader.h"

#include <array>

#include "scanner/linear/readers/databar_scan_driver.h"

namespace korvo::scanner {
namespace {

using symbology::CharacterValue;
using enum DataBarReading::Direction;

using Part = DataBarReading::Part;
constexpr Part kFirstParts[] = {{8, 17}, {5, 15}, {8, 17}, {8, 17}, {5, 15}};

constexpr int kFewestCharacters = 4, kMostCharacters = 22;  // the check character is one
constexpr int kCheckModulus = 211;
constexpr int kBits = 12;  // in a character

const symbology::DataBarCharacterSet& kSet = symbology::kDataBarExpanded;

// Characters stand in pairs with a finder between them. Every second finder is the mirror image of
// a pattern.
std::vector<Part> PartsOf(int characters) {
  std::vector<Part> parts;
  for (int i = 0; i < characters; ++i) {
    parts.push_back({8, 17});
    if (i % 2 == 0) parts.push_back({5, 15, i % 4 == 0 ? Part::Last : Part::First});
  }
  return parts;
}

void AppendBits(int value, Text& bits) {
  for (int bit = kBits; bit-- > 0;) bits += value >> bit & 1 ? u'1' : u'0';
}

bool TakeFinder(DataBarReading& reading, int finder) {
  return reading.PatternIndex(symbology::kDataBarExpandedFinders,
                              finder % 2 == 0 ? Forward : Backward) == finder / 2;
}

std::vector<std::vector<Part>> PartsOfAll() {
  std::vector<std::vector<Part>> parts;
  for (int characters = kFewestCharacters; characters <= kMostCharacters; ++characters) {
    parts.push_back(PartsOf(characters));
  }
  return parts;
}

}  // namespace

DataBarExpandedSymbology::DataBarExpandedSymbology() : DataBarSymbology(PartsOfAll()) {}

const DataBarExpandedSymbology& DataBarExpandedSymbology::Instance() {
  static const DataBarExpandedSymbology symbology;
  return symbology;
}

// The first character is the check character; it tells how many there are, and their number tells
// the finders.
std::optional<DataBarSymbol> DataBarExpandedSymbology::DecodeRuns(std::span<const int> edges,
                                                                  int first) const {
  DataBarReading reading(edges, first);
  if (!reading.BeginsWith(kFirstParts)) return std::nullopt;
  const auto checkWidths = reading.CharacterWidths(kSet, Forward);
  const int check = checkWidths ? CharacterValue(kSet, *checkWidths) : -1;
  const int characters = check / kCheckModulus + kFewestCharacters;
  if (check < 0 || characters > kMostCharacters) return std::nullopt;
  const auto& finders = symbology::kDataBarExpandedSequences[(characters + 1) / 2 - 2];

  DataBarSymbol symbol;
  int sum = 0;
  for (int i = 1; i <= characters; ++i) {
    const bool isRight = i % 2 == 1;
    if (isRight && !TakeFinder(reading, finders[i / 2])) return std::nullopt;
    if (i == characters) break;
    const auto widths = reading.CharacterWidths(kSet, isRight ? Backward : Forward);
    const int value = widths ? CharacterValue(kSet, *widths) : -1;
    if (value < 0 || value >= 1 << kBits) return std::nullopt;
    // Weights go round the finders, from A1's right on.
    const int weights = 2 * finders[i / 2] + isRight - 1;
    sum += symbology::DataBarWeightedSum(kSet, *widths, weights, kCheckModulus);
    AppendBits(value, symbol.text);
  }
  // Behind an odd number of finders the guard's space comes last and is lost in the quiet zone.
  if (!reading.TakeGuards(reading.Position() % 2 == 1 ? 1 : 2)) return std::nullopt;
  symbol.lastRun = reading.Position() - 1;
  symbol.module = reading.Module();
  symbol.check = check % kCheckModulus;
  symbol.sum = sum % kCheckModulus;
  return symbol;
}

DecodeResultList DataBarExpandedReader::Read(ScanLine& line) {
  DecodeResultList found;
  const DataBarSymbology& symbology = DataBarExpandedSymbology::Instance();
  for (DecodeResult& result : DataBarScanDriver::Scan(line, symbology)) {
    try {
      result.storedText = symbology.PostProcessText(result.storedText);
    } catch (const ScanException&) {
      continue;
    }
    if (!result.storedText.empty()) found.push_back(std::move(result));
  }
  return found;
}

}  // namespace korvo::scanner
