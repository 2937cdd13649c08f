/*
 * Reads Code 93 as symbol character values and turns them into text only after the check
 * characters are verified. Both readers start from Candidates, which drops symbols that are too
 * short or fail the check and cuts the check characters off the others. The standard reader then
 * refuses any symbol with a shift, while the extended one needs each shift to form a pair with a
 * meaning. A symbol without shifts passes both.
 */
#include "scanner/linear/readers/code93_reader.h"

#include <algorithm>

#include "scanner/linear/matching/linear_scan_engine.h"
#include "symbology/check_characters.h"
#include "symbology/full_ascii.h"

namespace korvo::scanner {
namespace {

using symbology::kCode93;
using symbology::kCode93Guard;

constexpr size_t kCheckCharacters = 2;

bool IsShift(int value) { return value >= 43; }

// Shifts become tokens, "($)".
Text ToCharacters(TextView values) {
  // A token is three characters long, so lengths and places have to be counted in values, not in
  // this text.
  Text characters;
  for (const int value : values) characters += symbology::Code93Character(value);
  return characters;
}

// The characters of full ASCII. None where a shift has no partner, or one without meaning.
std::optional<Text> ToFullAscii(TextView values) {
  Text text;
  for (size_t i = 0; i < values.size(); ++i) {
    Text character = symbology::Code93Character(values[i]);
    if (IsShift(values[i])) {
      // Steps on to the partner, so the loop doesn't read it again as a character of its own.
      if (++i == values.size()) return std::nullopt;
      // The shift's token comes first: "(+)" and "A" make "(+)A", which stands for "a".
      const Text key = character + symbology::Code93Character(values[i]);
      const auto ascii = symbology::Code93FullAsciiTable::Lookup(key);
      if (!ascii) return std::nullopt;
      character = *ascii;
    }
    text += character;
  }
  return text;
}

// Splits the check characters off.
bool VerifyCheck(DecodeResult& candidate) {
  const TextView values = candidate.storedText;
  const size_t dataSize = values.size() - kCheckCharacters;
  // Has to come before the resize, as `values` is a view into the stored text.
  candidate.checkText = ToCharacters(values.substr(dataSize));
  candidate.storedText.resize(dataSize);
  return symbology::Code93Check(ToCharacters(candidate.storedText)) == candidate.checkText;
}

// The line's symbols as values, without their check characters.
DecodeResultList Candidates(ScanLine& line) {
  DecodeResultList candidates = LinearScanEngine::Scan(line, Code93Symbology::Instance());
  std::erase_if(candidates, [&](DecodeResult& candidate) {
    // The length is tested first because VerifyCheck subtracts two from it. At least one data
    // value must remain.
    return candidate.storedText.size() <= kCheckCharacters || !VerifyCheck(candidate);
  });
  return candidates;
}

}  // namespace

const MultiWidthSymbology& Code93Symbology::Instance() {
  static const std::span<const symbology::Widths> patterns(kCode93);
  // Start and stop share a pattern, and the stop gets one more bar, a module wide. Data patterns
  // end before the guard, so it can't turn up as a data value.
  static const MultiWidthSymbology symbology(
      {.readType = BarCodeReadType::Code93Standard, .quietZoneRatio = 4},
      {{kCode93[kCode93Guard], kCode93Guard}},
      {{kCode93[kCode93Guard] << 4 | 1, kCode93Guard}},  // with the bar that ends the symbol
      BarPatternList(patterns.first(kCode93Guard)));
  return symbology;
}

bool Code93Reader::HasMisplacedShift(TextView data) { return std::ranges::any_of(data, IsShift); }

DecodeResultList Code93Reader::Read(ScanLine& line) {
  DecodeResultList found = Candidates(line);
  // Has to run while the text still holds values; as characters, shifts could no longer be told by
  // number.
  std::erase_if(found, [](const DecodeResult& r) { return HasMisplacedShift(r.storedText); });
  for (DecodeResult& result : found) result.storedText = ToCharacters(result.storedText);
  return found;
}

DecodeResultList Code93ExtendedReader::Read(ScanLine& line) {
  DecodeResultList found;
  for (DecodeResult& result : Candidates(line)) {
    const auto text = ToFullAscii(result.storedText);
    // One bad pair drops the whole symbol, though its check characters were right.
    if (!text) continue;
    result.storedText = *text;
    result.readType = BarCodeReadType::Code93Extended;
    found.push_back(std::move(result));
  }
  return found;
}

}  // namespace korvo::scanner
