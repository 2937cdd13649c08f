/*
 * Four readers share one scan for Code 39 patterns and differ in what they make of the characters
 * found. The standard reader keeps them as they are, the extended one folds shift pairs, and those
 * for PZN and VIN keep only texts with the right form and check character. Where a scan asks for
 * both standard and extended, LooksFullAscii decides which symbols the standard reader gives up.
 */
#include "scanner/linear/readers/code39_readers.h"

#include <algorithm>

#include "scanner/linear/matching/check_character.h"
#include "scanner/linear/matching/linear_scan_engine.h"
#include "symbology/check_characters.h"
#include "symbology/full_ascii.h"
#include "symbology/text_filter.h"

namespace korvo::scanner {
namespace {

using enum BarCodeReadType;

bool IsShift(char16_t c) { return TextView(u"$%/+").find(c) != TextView::npos; }
bool IsLetter(char16_t c) { return c >= u'A' && c <= u'Z'; }
// VINs leave out I, O and Q, which are easily taken for 1 and 0.
bool IsVinCharacter(char16_t c) {
  return symbology::IsDigit(c) || (IsLetter(c) && TextView(u"IOQ").find(c) == TextView::npos);
}

// Labels of medical products (ANSI/HIBC 2): a plus sign and a letter, and a check character for
// both and all that follows.
bool IsHibc(TextView text) {
  if (text.size() < 3 || text[0] != u'+' || !IsLetter(text[1])) return false;
  const TextView data = text.substr(0, text.size() - 1);
  // The search begins behind the leading plus, which would otherwise count as a shift itself.
  return data.find_first_of(u"$%/+", 1) == TextView::npos &&
         text.ends_with(symbology::CheckSumFactory::ComputeCheckText(Code39Standard, data));
}

}  // namespace

const TwoWidthSymbology& Code39StandardSymbology::Instance() {
  static const BarPatternList asterisk{{symbology::kCode39Guard, u'*'}};
  static const TwoWidthSymbology symbology(
      {.readType = BarCodeReadType::Code39Standard,
       .quietZoneRatio = 3,
       .minWidthRatio = 1.05f,
       .maxWidthRatio = 15,
       .gapAfter = 1},
      asterisk, asterisk, BarPatternList(symbology::kCode39, symbology::kCode39Alphabet));
  return symbology;
}

const TwoWidthSymbology& Code39ExtendedSymbology::Instance() {
  // Built on the standard symbology, since full ASCII changes what pairs of characters mean and
  // not the bars.
  static const TwoWidthSymbology symbology(BarCodeReadType::Code39Extended,
                                           Code39StandardSymbology::Instance());
  return symbology;
}

bool Code39StandardReader::LooksFullAscii(TextView text) {
  if (IsHibc(text)) return false;
  bool hasPair = false;
  // Adding on the left keeps short texts from wrapping round; below four characters the loop
  // doesn't run. "+AB12" has a pair and gives true, while "A$1B2" gives false because a digit
  // follows the shift.
  for (size_t i = 0; i + 3 < text.size(); ++i) {
    if (!IsShift(text[i])) continue;
    // Full ASCII never shifts to anything else.
    if (!IsLetter(text[i + 1])) return false;
    hasPair = true;
    ++i;
  }
  return hasPair;
}

DecodeResultList Code39StandardReader::Read(ScanLine& line) {
  DecodeResultList found = LinearScanEngine::Scan(line, Code39StandardSymbology::Instance());
  // Without the extended type in the mask nothing would report these symbols as full ASCII, so
  // they stay here, undecoded.
  if (Contains(line.Context().ReadTypeMask(), BarCodeReadType::Code39Extended)) {
    std::erase_if(found, [](const DecodeResult& r) { return LooksFullAscii(r.storedText); });
  }
  return found;
}

Text Code39ExtendedReader::DecodeFullAscii(TextView text) {
  Text decoded;
  for (size_t i = 0; i < text.size(); ++i) {
    const auto ascii =
        i + 1 < text.size() ? symbology::FromFullAscii(text[i], text[i + 1]) : std::nullopt;
    decoded += ascii.value_or(text[i]);
    // The second character is used up only if the pair had a meaning. In "$+A" the "$" stays alone
    // and "+A" is still found, which gives "$a".
    if (ascii) ++i;
  }
  return decoded;
}

DecodeResultList Code39ExtendedReader::Read(ScanLine& line) {
  DecodeResultList found = LinearScanEngine::Scan(line, Code39StandardSymbology::Instance());
  for (DecodeResult& result : found) {
    // The scan ran with the standard symbology, so the type has to be set here.
    result.readType = BarCodeReadType::Code39Extended;
    result.storedText = DecodeFullAscii(result.storedText);
  }
  return found;
}

DecodeResultList PznReader::Read(ScanLine& line) {
  // Seven digits may be anything: who asks for any Code 39 gets them as that.
  const bool mayBeOther = Contains(line.Context().ReadTypeMask(), Code39Standard | Code39Extended);
  DecodeResultList found;
  for (DecodeResult& result : LinearScanEngine::Scan(line, Code39StandardSymbology::Instance())) {
    const bool hasHyphen = result.storedText.starts_with(u'-');
    const Text digits = result.storedText.substr(hasHyphen ? 1 : 0);
    // The check digit is counted: seven digits with or without a hyphen, eight only with one.
    if (digits.size() != 7 && !(hasHyphen && digits.size() == 8)) continue;
    if (mayBeOther && !hasHyphen) continue;
    if (!std::ranges::all_of(digits, symbology::IsDigit)) continue;
    result.readType = BarCodeReadType::PZN;
    result.storedText = digits;
    // The check gets the digits alone, so the hyphen goes back in front only afterwards.
    if (!VerifyCheckCharacter(result)) continue;
    if (hasHyphen) result.storedText.insert(0, 1, u'-');
    found.push_back(std::move(result));
  }
  return found;
}

DecodeResultList VinReader::Read(ScanLine& line) {
  constexpr size_t kLength = 17, kCheckPlace = 8;
  DecodeResultList found;
  for (DecodeResult& result : LinearScanEngine::Scan(line, Code39StandardSymbology::Instance())) {
    Text& vin = result.storedText;
    if (vin.size() == kLength + 1 && vin.starts_with(u'I')) vin.erase(0, 1);
    // The length has to be right before the ninth character is read below.
    if (vin.size() != kLength || !std::ranges::all_of(vin, IsVinCharacter)) continue;
    result.readType = BarCodeReadType::VIN;
    result.checkText = vin[kCheckPlace];
    if (symbology::VinCheck(vin) != result.checkText) continue;
    found.push_back(std::move(result));
  }
  return found;
}

}  // namespace korvo::scanner
