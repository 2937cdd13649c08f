/*
 * Turns measured runs into thirteen-digit numbers for two symbologies. ReadGtins passes the line
 * and a symbology to the scan driver, then gives each result its check digit and prefix. Both
 * DecodeRuns methods step one DataBarReading along the runs: a look at the proportions first, then
 * the parts in line order, then the guards. The character values are joined into one number, and
 * the check value read is returned beside the calculated one.
 */
#include "scanner/linear/readers/databar_gtin_readers.h"

#include <array>
#include <iterator>
#include <string>

#include "scanner/linear/readers/databar_scan_driver.h"
#include "symbology/check_characters.h"

namespace korvo::scanner {
namespace {

using symbology::CharacterValue;
using symbology::DataBarCharacterSet;
using symbology::DataBarWeightedSum;
using enum DataBarReading::Direction;

using Part = DataBarReading::Part;
// The right half mirrors the left, so its finder has the narrow pair first on the line.
// DataBarReading has room for the sizes of six parts, which this table fills.
constexpr Part kOmniParts[] = {{8, 16}, {5, 15, Part::Last},  {8, 15},
                               {8, 15}, {5, 15, Part::First}, {8, 16}};
constexpr Part kLimitedParts[] = {{14, 26}, {14, 18, Part::Last}, {14, 26}};

constexpr size_t kDigits = 13;  // the check digit is worked out
constexpr int64_t kNumbers = 10'000'000'000'000;

// The check value as two finder patterns tell it: 79 of their 81 pairs are used.
int PairOfFinders(int check) {
  // Skips 8 and 72, so that 0 to 78 become 0 to 80. The second test needs the result of the first:
  // 71 turns into 72 and then 73, while 70 stops at 71.
  if (check >= 8) ++check;
  if (check >= 72) ++check;
  return check;
}

// The number without what marks a linked symbol; nothing where it has more than thirteen digits.
std::optional<Text> ToDigits(int64_t number, int64_t linked) {
  if (number >= linked) number -= linked;
  if (number >= kNumbers) return std::nullopt;
  // Callers pass no negative values and kNumbers has fourteen digits, so the padding count cannot
  // wrap. 1234 gets nine zeros in front.
  const std::string digits = std::to_string(number);
  return Text(kDigits - digits.size(), u'0') + FromUtf8(digits);
}

DecodeResultList ReadGtins(ScanLine& line, const DataBarSymbology& symbology) {
  DecodeResultList found = DataBarScanDriver::Scan(line, symbology);
  for (DecodeResult& result : found) {
    // Must come before the next step, which puts "(01)" in front of the digits.
    result.checkText = symbology::GtinCheck(result.storedText);
    result.storedText = symbology.PostProcessText(result.storedText);
  }
  return found;
}

}  // namespace

std::optional<DataBarSymbol> DataBarOmniSymbology::DecodeRuns(std::span<const int> edges,
                                                              int first) const {
  DataBarReading reading(edges, first);
  // The order matters: MayHaveGuards uses the module sizes and the end that BeginsWith stores, and
  // sets how wide a bar TakeGuards accepts later.
  if (!reading.BeginsWith(kOmniParts) || !reading.MayHaveGuards()) return std::nullopt;
  // Each successful call moves the reading past its elements, so the calls follow the line from
  // left to right.
  const auto leftOutside = reading.CharacterWidths(symbology::kDataBarOutside, Forward);
  if (!leftOutside) return std::nullopt;
  const auto leftFinder = reading.PatternIndex(symbology::kDataBarFinders, Forward);
  if (!leftFinder) return std::nullopt;
  const auto leftInside = reading.CharacterWidths(symbology::kDataBarInside, Backward);
  if (!leftInside) return std::nullopt;
  const auto rightInside = reading.CharacterWidths(symbology::kDataBarInside, Forward);
  if (!rightInside) return std::nullopt;
  const auto rightFinder = reading.PatternIndex(symbology::kDataBarFinders, Backward);
  if (!rightFinder) return std::nullopt;
  const auto rightOutside = reading.CharacterWidths(symbology::kDataBarOutside, Backward);
  if (!rightOutside || !reading.TakeGuards(2)) return std::nullopt;

  const int64_t a = CharacterValue(symbology::kDataBarOutside, *leftOutside);
  const int64_t b = CharacterValue(symbology::kDataBarInside, *leftInside);
  const int64_t c = CharacterValue(symbology::kDataBarOutside, *rightOutside);
  const int64_t d = CharacterValue(symbology::kDataBarInside, *rightInside);
  if (a < 0 || b < 0 || c < 0 || d < 0) return std::nullopt;
  // A half is its outside value times 1597 plus its inside value, though the right inside is read
  // first. Values 1, 2, 3 and 4 give 1599 * 4'537'077 + 4795 = 7254790918, too large for 32 bits.
  const auto digits =
      ToDigits((a * 1597 + b) * 4'537'077 + c * 1597 + d, symbology::kLinkedDataBar);
  if (!digits) return std::nullopt;

  constexpr int kModulus = 79;
  const int sum = DataBarWeightedSum(symbology::kDataBarOutside, *leftOutside, 0, kModulus) +
                  DataBarWeightedSum(symbology::kDataBarInside, *leftInside, 1, kModulus) +
                  DataBarWeightedSum(symbology::kDataBarOutside, *rightOutside, 2, kModulus) +
                  DataBarWeightedSum(symbology::kDataBarInside, *rightInside, 3, kModulus);
  // Finders 3 and 5 give 32, which agrees with a remainder of 31. Both values are handed on
  // without being compared here.
  return DataBarSymbol{*digits, reading.Position() - 1, reading.Module(),
                       *leftFinder * 9 + *rightFinder, PairOfFinders(sum % kModulus)};
}

std::optional<DataBarSymbol> DataBarLimitedSymbology::DecodeRuns(std::span<const int> edges,
                                                                 int first) const {
  constexpr DataBarCharacterSet kSet = symbology::kDataBarLimited;
  DataBarReading reading(edges, first);
  if (!reading.BeginsWith(kLimitedParts) || !reading.MayHaveGuards()) return std::nullopt;
  const auto left = reading.CharacterWidths(kSet, Forward);
  if (!left) return std::nullopt;
  const auto check = reading.PatternIndex(symbology::kDataBarLimitedChecks, Forward);
  if (!check) return std::nullopt;
  const auto right = reading.CharacterWidths(kSet, Forward);
  if (!right || !reading.TakeGuards(2)) return std::nullopt;

  const int64_t a = CharacterValue(kSet, *left), b = CharacterValue(kSet, *right);
  if (a < 0 || b < 0) return std::nullopt;
  // Values 1 and 5 give 2013576.
  const auto digits = ToDigits(a * 2'013'571 + b, symbology::kLinkedDataBarLimited);
  if (!digits) return std::nullopt;

  constexpr int kModulus = 89;
  const int sum =
      DataBarWeightedSum(kSet, *left, 0, kModulus) + DataBarWeightedSum(kSet, *right, 1, kModulus);
  // The pattern's index is itself the check value, so the remainder needs no mapping.
  return DataBarSymbol{*digits, reading.Position() - 1, reading.Module(), *check, sum % kModulus};
}

DataBarOmniSymbology::DataBarOmniSymbology()
    : DataBarGtinSymbology(std::array{Parts(std::begin(kOmniParts), std::end(kOmniParts))}) {}

const DataBarOmniSymbology& DataBarOmniSymbology::Instance() {
  static const DataBarOmniSymbology symbology;
  return symbology;
}

DecodeResultList DataBarOmniReader::Read(ScanLine& line) {
  return ReadGtins(line, DataBarOmniSymbology::Instance());
}

DataBarLimitedSymbology::DataBarLimitedSymbology()
    : DataBarGtinSymbology(std::array{Parts(std::begin(kLimitedParts), std::end(kLimitedParts))}) {}

const DataBarLimitedSymbology& DataBarLimitedSymbology::Instance() {
  // Built on the first call; C++ lets only one thread initialize a local static.
  static const DataBarLimitedSymbology symbology;
  return symbology;
}

DecodeResultList DataBarLimitedReader::Read(ScanLine& line) {
  return ReadGtins(line, DataBarLimitedSymbology::Instance());
}

}  // namespace korvo::scanner
