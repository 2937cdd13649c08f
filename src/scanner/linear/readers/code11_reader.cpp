#include "scanner/linear/readers/code11_reader.h"

#include <algorithm>

#include "scanner/linear/matching/linear_scan_engine.h"
#include "symbology/check_characters.h"

namespace korvo::scanner {
namespace {

// Splits the check characters off, if these are they.
bool TakeCheck(DecodeResult& candidate, const Text& check) {
  if (!candidate.storedText.ends_with(check)) return false;
  candidate.checkText = check;
  candidate.storedText.resize(candidate.storedText.size() - check.size());
  return true;
}

// Two check characters end long texts, one ends short ones, and texts of this length end in either.
// Writers differ in the second.
bool VerifyCheckCharacters(DecodeResult& candidate) {
  constexpr size_t kMostShort = 11;  // by false_readings
  const TextView text = candidate.storedText;
  if (text.size() < 2) return false;
  if (text.size() <= kMostShort) {
    const TextView data = text.substr(0, text.size() - 1);
    if (TakeCheck(candidate, symbology::Code11Checks(11, data).substr(0, 1))) return true;
    if (text.size() < kMostShort) return false;
  }
  const TextView data = text.substr(0, text.size() - 2);
  return TakeCheck(candidate, symbology::Code11Checks(11, data)) ||
         TakeCheck(candidate, symbology::Code11Checks(9, data));
}

// Bars that a program moved to whole pixels may read as several texts. Where check characters leave
// more than one, nobody can tell.
void DropAmbiguous(DecodeResultList& found) {
  for (auto first = found.begin(); first != found.end();) {
    const auto next = std::find_if(first, found.end(), [&](const DecodeResult& other) {
      return other.startRun != first->startRun;
    });
    first = next - first > 1 ? found.erase(first, next) : next;
  }
}

}  // namespace

const TwoWidthSymbology& Code11Symbology::Instance() {
  static const TwoWidthSymbology symbology(
      {.readType = BarCodeReadType::Code11,
       .quietZoneRatio = 6,
       .minWidthRatio = 1.7f,
       .gapAfter = 1},
      {{symbology::kCode11Guard, 0}}, {{symbology::kCode11Guard, 0}},
      BarPatternList(std::span(symbology::kCode11).first(symbology::kCode11Alphabet.size()),
                     symbology::kCode11Alphabet));
  return symbology;
}

DecodeResultList Code11Reader::Read(ScanLine& line) {
  DecodeResultList found = LinearScanEngine::Scan(line, Code11Symbology::Instance());
  std::erase_if(found, [](DecodeResult& result) { return !VerifyCheckCharacters(result); });
  DropAmbiguous(found);
  return found;
}

}  // namespace korvo::scanner
