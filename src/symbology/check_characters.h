#pragma once

#include <algorithm>
#include <iterator>

#include "common/text.h"
#include "symbology/types.h"

// The check characters of the symbologies. Writers append them, readers compute them again.
namespace korvo::symbology {

// Codewords, the start character's first, as character codes; so is the result. Modulo 103.
Text Code128Check(TextView codewords);
// Modulo 10, weights 3 and 1 from the right: GS1 numbers and the 2 of 5 family.
Text GtinCheck(TextView digits);
// One character; two for more than nine characters of data.
Text Code11Check(TextView data);
// Always both. Descriptions differ on the modulus of the second, 9 or 11.
Text Code11Checks(int secondModulus, TextView data);
Text Code39Check(TextView data);
// Over the Code 39 characters that the text is written with.
Text Code39ExtendedCheck(TextView text);
// The characters C and K over symbol character values; shifts are tokens, see full_ascii.h.
Text Code93Check(TextView data);
Text IdentcodeCheck(TextView digits);
Text MsiCheck(TextView digits);
Text OpcCheck(TextView digits);
// Of seven digits, or of six in the old form. "10" for numbers that are never assigned.
Text PznCheck(TextView digits);
Text PostnetCheck(TextView digits);
Text Rm4sccCheck(TextView data);
// UPU S10, over the first eight digits.
Text SwissPostParcelCheck(TextView digits);
// What belongs at the ninth place of a vehicle identification number; empty for a text that is not
// 17 characters long.
Text VinCheck(TextView vin);
// Symbol character values as character codes; both check values in decimal, "17;93".
Text Code16KCheck(TextView values);

// Tells which of them a symbology has.
class CheckSumFactory {
  using S = SymbologyType;

  struct Row {
    S symbology;
    Text (*compute)(TextView data);
  };
  static constexpr Row kRows[] = {
      {S::Code11, Code11Check},
      {S::Code39Standard, Code39Check},
      {S::Code39Extended, Code39ExtendedCheck},
      {S::Code93Standard, Code93Check},
      {S::Code93Extended, Code93Check},
      {S::Code128, Code128Check},
      {S::GS1Code128, Code128Check},
      {S::EAN128, Code128Check},
      {S::EAN14, Code128Check},
      {S::SCC14, Code128Check},
      {S::SSCC18, Code128Check},
      {S::AustralianPosteParcel, Code128Check},
      {S::SwissPostParcel, SwissPostParcelCheck},
      {S::EAN8, GtinCheck},
      {S::EAN13, GtinCheck},
      {S::UPCA, GtinCheck},
      {S::UPCE, GtinCheck},
      {S::ISBN, GtinCheck},
      {S::ISSN, GtinCheck},
      {S::ISMN, GtinCheck},
      {S::DatabarOmniDirectional, GtinCheck},
      {S::DatabarTruncated, GtinCheck},
      {S::DatabarLimited, GtinCheck},
      {S::Standard2of5, GtinCheck},
      {S::Interleaved2of5, GtinCheck},
      {S::Matrix2of5, GtinCheck},
      {S::ItalianPost25, GtinCheck},
      {S::IATA2of5, GtinCheck},
      {S::ITF14, GtinCheck},
      {S::DeutschePostIdentcode, IdentcodeCheck},
      {S::DeutschePostLeitcode, IdentcodeCheck},
      {S::OPC, OpcCheck},
      {S::MSI, MsiCheck},
      {S::PZN, PznCheck},
      {S::VIN, VinCheck},
      {S::Code16K, Code16KCheck},
      {S::Postnet, PostnetCheck},
      {S::Planet, PostnetCheck},
      {S::RM4SCC, Rm4sccCheck},
      {S::SingaporePost, Rm4sccCheck},
  };

 public:
  static constexpr bool HasCheck(SymbologyType type) {
    return std::ranges::find(kRows, type, &Row::symbology) != std::end(kRows);
  }
  // Empty where the data or the symbology has none. Throws FormatException for a character that the
  // symbology does not have.
  static Text ComputeCheckText(SymbologyType type, TextView data);
  static Text ComputeCheckText(BarCodeReadType type, TextView data);
};

}  // namespace korvo::symbology
