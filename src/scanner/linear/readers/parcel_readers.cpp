#include "scanner/linear/readers/parcel_readers.h"

#include <algorithm>

#include "scanner/linear/readers/code128_reader.h"
#include "symbology/check_characters.h"
#include "symbology/function_characters.h"
#include "symbology/parcels.h"
#include "symbology/text_filter.h"

namespace korvo::scanner {
namespace {

using enum BarCodeReadType;

bool IsSwissParcel(TextView text) {
  return text.size() == symbology::kSwissParcelLength && symbology::IsAllDigits(text) &&
         text.starts_with(symbology::kSwissParcelPrefix);
}

bool IsSwissItem(TextView text) {
  return text.size() == symbology::kSwissItemLength &&
         text.starts_with(symbology::kSwissItemPrefix) && symbology::IsLetter(text[1]) &&
         text.ends_with(symbology::kSwissItemSuffix);
}

// A registered item's check digit stays in the text, too.
bool VerifyCheck(DecodeResult& result) {
  constexpr size_t kDigits = 9;
  const Text digits = symbology::DigitsOnly(result.storedText);
  if (digits.size() != kDigits) return false;
  result.checkText = digits.back();
  return symbology::SwissPostParcelCheck(digits) == result.checkText;
}

bool MatchesLayout(TextView text) {
  return text.size() == symbology::kEParcelLength && !text.starts_with(symbology::kFnc1) &&
         std::ranges::all_of(symbology::kEParcelFields,
                             [&](const auto& field) { return field.IsValid(text); });
}

void ReportCode128(ScanLine& line, DecodeResult& result) {
  result.storedText = Code128Reader::ApplyFnc1Rule(line, result.storedText);
  if (!result.storedText.empty()) line.Report(std::move(result));
}

}  // namespace

void SwissPostParcelReader::Read(ScanLine& line) {
  for (DecodeResult& result :
       Code128Reader::CollectCandidates(line, Code128Symbology::Instance())) {
    const bool isItem = IsSwissItem(result.storedText);
    if (isItem && !VerifyCheck(result)) continue;
    if (isItem || IsSwissParcel(result.storedText)) result.readType = SwissPostParcel;
    ReportCode128(line, result);
  }
}

void AustralianPosteParcelReader::Read(ScanLine& line) {
  for (DecodeResult& result :
       Code128Reader::CollectCandidates(line, Code128Symbology::Instance())) {
    if (MatchesLayout(result.storedText)) result.readType = AustralianPosteParcel;
    ReportCode128(line, result);
  }
}

}  // namespace korvo::scanner
