/*
 * Picks postal parcel numbers out of the Code 128 symbols of a line. Both readers hand ReadParcels
 * a test that sees each candidate's text as it was collected, sets the read type where the text
 * fits, and returns false to drop the result. Only then is the FNC1 rule applied to the texts that
 * are left.
 */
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
  // The length is compared first, so text[1] exists. What stands between prefix and suffix is left
  // to VerifyCheck.
  return text.size() == symbology::kSwissItemLength &&
         text.starts_with(symbology::kSwissItemPrefix) && symbology::IsLetter(text[1]) &&
         text.ends_with(symbology::kSwissItemSuffix);
}

// A registered item's check digit stays in the text, too.
bool VerifyCheck(DecodeResult& result) {
  constexpr size_t kDigits = 9;  // with the check digit
  // "RM123456785CH" leaves "123456785", whose last digit 5 becomes checkText. A letter among the
  // digits leaves fewer than nine, and the item fails.
  const Text digits = symbology::DigitsOnly(result.storedText);
  if (digits.size() != kDigits) return false;
  result.checkText = digits.back();
  return symbology::SwissPostParcelCheck(digits) == result.checkText;
}

bool MatchesLayout(TextView text) {
  // The fields are tested only once the length is right. A leading FNC1 rules a parcel out, which
  // can be seen only before ApplyFnc1Rule has run.
  return text.size() == symbology::kEParcelLength && !text.starts_with(symbology::kFnc1) &&
         std::ranges::all_of(symbology::kEParcelFields,
                             [&](const auto& field) { return field.IsValid(text); });
}

// The line's symbols; `classify` tells parcels by their type, and is false for what is none.
template <typename Classify>
DecodeResultList ReadParcels(ScanLine& line, Classify classify) {
  DecodeResultList found = Code128Reader::CollectCandidates(line, Code128Symbology::Instance());
  std::erase_if(found, [&](DecodeResult& result) { return !classify(result); });
  for (DecodeResult& result : found) {
    result.storedText = Code128Reader::ApplyFnc1Rule(result.storedText);
  }
  return found;
}

}  // namespace

DecodeResultList SwissPostParcelReader::Read(ScanLine& line) {
  return ReadParcels(line, [](DecodeResult& result) {
    const bool isItem = IsSwissItem(result.storedText);
    // An item with a wrong check digit is dropped altogether, while a text of another form stays
    // with the type it had.
    if (isItem && !VerifyCheck(result)) return false;
    if (isItem || IsSwissParcel(result.storedText)) result.readType = SwissPostParcel;
    return true;
  });
}

DecodeResultList AustralianPosteParcelReader::Read(ScanLine& line) {
  // So many digits may be anything: who asks for any Code 128 gets them as that.
  const bool mayBeOther = Contains(line.Context().ReadTypeMask(), Code128);
  return ReadParcels(line, [mayBeOther](DecodeResult& result) {
    const Text& text = result.storedText;
    if (MatchesLayout(text) && !(mayBeOther && symbology::IsAllDigits(text))) {
      result.readType = AustralianPosteParcel;
    }
    return true;
  });
}

}  // namespace korvo::scanner
