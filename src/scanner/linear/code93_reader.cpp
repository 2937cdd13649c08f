/*
 * Reads Code 93 symbols on a line, as plain characters or with shift pairs resolved to full ASCII.
 * Both readers start from the same candidates, whose text holds symbol values until a reader turns
 * them into characters. An empty check text tells them that the last two values are check
 * characters which nobody verified.
 */
#include "scanner/linear/code93_reader.h"

#include <algorithm>

#include "scanner/linear/linear_scan_engine.h"
#include "symbology/check_characters.h"
#include "symbology/full_ascii.h"

namespace korvo::scanner {
namespace {

using symbology::kCode93;
using symbology::kCode93Guard;

constexpr size_t kCheckCharacters = 2;

// Values below 43 index the Code 39 alphabet, so shifts must be told apart before a lookup there.
bool IsShift(int value) { return value >= 43; }

// Shifts become tokens, "($)".
Text ToCharacters(TextView values) {
  Text characters;
  for (const int value : values) characters += symbology::Code93Character(value);
  return characters;
}

// The characters of full ASCII. None where a shift has no partner, or one without meaning.
std::optional<Text> ToFullAscii(TextView values) {
  Text text;
  for (size_t i = 0; i < values.size(); ++i) {
    const Text character = symbology::Code93Character(values[i]);
    if (!IsShift(values[i])) {
      text += character;
      continue;
    }
    // Steps on to the partner, so that the pair is consumed together. The partner indexes the
    // alphabet next and can't be a shift itself.
    if (++i == values.size() || IsShift(values[i])) return std::nullopt;
    const char16_t letter = symbology::kCode39Alphabet[values[i]];
    const auto ascii = symbology::FromFullAscii(character[1], letter);
    if (!ascii) return std::nullopt;
    text += *ascii;
  }
  return text;
}

// The line's symbols as values, their check characters split off where they are verified.
DecodeResultList Candidates(ScanLine& line) {
  const bool verify = line.Context().Settings().checkMode != CheckMode::None;
  DecodeResultList candidates = LinearScanEngine::Scan(line, Code93Symbology::Instance());
  std::erase_if(candidates, [&](DecodeResult& candidate) {
    const Text& values = candidate.storedText;
    // Without data there is no symbol, and the subtraction below would wrap.
    if (values.size() <= kCheckCharacters) return true;
    if (!verify) return false;
    const size_t dataSize = values.size() - kCheckCharacters;
    // Taken before the resize cuts it off. `values` refers to the stored text, so the check
    // afterwards is computed from the data alone.
    candidate.checkText = ToCharacters(TextView(values).substr(dataSize));
    candidate.storedText.resize(dataSize);
    return symbology::Code93Check(ToCharacters(values)) != candidate.checkText;
  });
  return candidates;
}

}  // namespace

// Widths are packed in four bits each: shifting the guard by 4 and adding 1 appends a bar of one
// module. The guard is kept out of the data patterns.
const MultiWidthSymbology& Code93Symbology::Instance() {
  static const std::span<const symbology::Widths> patterns(kCode93);
  static const MultiWidthSymbology symbology(
      {.readType = BarCodeReadType::Code93Standard, .quietZoneRatio = 4},
      {{kCode93[kCode93Guard], kCode93Guard}},
      {{kCode93[kCode93Guard] << 4 | 1, kCode93Guard}},  // with the bar that ends the symbol
      BarPatternList(patterns.first(kCode93Guard)));
  return symbology;
}

void Code93Reader::Read(ScanLine& line) {
  for (DecodeResult& result : Candidates(line)) {
    const TextView values = result.storedText;
    const size_t checks = result.checkText.empty() ? kCheckCharacters : 0;
    // Unverified check characters may be shifts in a plain symbol, too, so they don't rule it out.
    // They stay in its text.
    if (std::ranges::any_of(values.substr(0, values.size() - checks), IsShift)) continue;
    result.storedText = ToCharacters(values);
    line.Report(std::move(result));
  }
}

void Code93ExtendedReader::Read(ScanLine& line) {
  for (DecodeResult& result : Candidates(line)) {
    // Check characters that nobody verified are no text.
    const size_t checks = result.checkText.empty() ? kCheckCharacters : 0;
    const TextView values = result.storedText;
    const auto text = ToFullAscii(values.substr(0, values.size() - checks));
    if (!text) continue;
    result.storedText = *text;
    result.readType = BarCodeReadType::Code93Extended;
    line.Report(std::move(result));
  }
}

}  // namespace korvo::scanner
