#include "extras/scanner/scan_options.h"

#include <algorithm>

#include "scanner/context/read_types.h"
#include "scanner/linear/matching/check_character.h"
#include "scanner/postal/postal_decoders.h"
#include "symbology/function_characters.h"
#include "symbology/postal_tables.h"

namespace korvo::scanner {

using enum BarCodeReadType;

std::vector<Recognizer> QuickRecognizers() {
  std::vector<Recognizer> quick;
  for (const Recognizer& recognizer : Recognizers()) {
    if (!Contains(ReadTypeMask::kLinear | Aztec, recognizer.types)) quick.push_back(recognizer);
  }
  return quick;
}

std::vector<Recognizer> StopAfter(std::chrono::milliseconds time,
                                  std::span<const Recognizer> recognizers) {
  const auto end = std::chrono::steady_clock::now() + time;
  std::vector<Recognizer> stopped(recognizers.begin(), recognizers.end());
  for (Recognizer& recognizer : stopped) {
    recognizer.process = [end, process = recognizer.process](ScanContext& context) {
      if (std::chrono::steady_clock::now() < end) process(context);
    };
  }
  return stopped;
}

void VerifyOptionalChecks(DecodeResultList& results) {
  constexpr BarCodeReadType kOptional = Code39Standard | Code39Extended | Interleaved2of5 |
                                        ItalianPost25 | Standard2of5 | Matrix2of5 | MSI;
  std::erase_if(results, [](DecodeResult& result) {
    if (result.readType == Codabar) return true;
    return Contains(kOptional, result.readType) && !VerifyCheckCharacter(result);
  });
}

void DropFunctionCharacters(DecodeResultList& results) {
  constexpr size_t kMark = 3;
  for (DecodeResult& result : results) {
    Text& text = result.storedText;
    if (!text.starts_with(u"]C1") && !text.starts_with(u"]d2")) continue;
    text.erase(0, kMark);
    std::erase(text, symbology::kGroupSeparator);
  }
}

std::optional<Text> DecodeCustomerInformation(TextView text, CustomerInformation kind) {
  constexpr size_t kAddress = 10;  // digits before them
  if (text.size() <= kAddress) return Text(text);
  const std::string digits = ToUtf8(text.substr(kAddress));
  const size_t group = kind == CustomerInformation::Characters ? 3 : 2;
  // Bars that fill the field up stand for nothing.
  const size_t end = digits.find_last_not_of(symbology::kAustraliaPostFiller) + 1;
  const std::string_view bars =
      std::string_view(digits).substr(0, (end + group - 1) / group * group);
  const auto information =
      kind == CustomerInformation::Characters
          ? FourStateCustomerDecoder::LookUp(bars, symbology::kAustraliaPostCharacterPatterns,
                                             symbology::kAustraliaPostAlphabet)
          : FourStateCustomerDecoder::LookUp(bars, symbology::kAustraliaPostNumericPatterns,
                                             u"0123456789");
  if (!information) return std::nullopt;
  return Text(text.substr(0, kAddress)) + *information;
}

}  // namespace korvo::scanner
