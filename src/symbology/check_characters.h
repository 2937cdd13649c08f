#pragma once

#include <memory>
#include <optional>

#include "common/text.h"
#include "symbology/text_filter.h"
#include "symbology/types.h"

// The check characters of the linear symbologies. Writers append them, readers compute them again.
namespace korvo::symbology {

class ICheckSumCalculator {
 public:
  virtual ~ICheckSumCalculator() = default;
  // Nothing where the data has none: an empty or blank text, a VIN that is not 17 characters long.
  // Throws FormatException for a character that should be a digit.
  virtual std::optional<Text> ComputeCheckText() const = 0;
};

// Finds the calculator of a symbology, for the writers' key or the readers'.
class CheckSumFactory {
 public:
  // Null for an empty text. Throws BarcodeException for a symbology without check characters.
  static std::unique_ptr<ICheckSumCalculator> CreateForSymbology(SymbologyType type, TextView text);
  static std::unique_ptr<ICheckSumCalculator> CreateForReadType(BarCodeReadType type,
                                                                TextView text);
  // Null, too, for symbologies that are known to have none, such as Codabar.
  static std::unique_ptr<ICheckSumCalculator> CreateForSymbologyIfApplicable(SymbologyType type,
                                                                             TextView text);
  static std::unique_ptr<ICheckSumCalculator> CreateForReadTypeIfApplicable(BarCodeReadType type,
                                                                            TextView text);

  static bool ReadTypeHasNoCheck(BarCodeReadType type);
};

// The algorithms themselves, for data that is not empty.

// Codewords, the start character's first, as character codes; so is the result. Modulo 103.
std::optional<Text> Code128Check(TextView codewords);
// Modulo 10, weights 3 and 1 from the right: GS1 numbers and the 2 of 5 family.
std::optional<Text> GtinCheck(TextView digits);
// One character; two for more than nine characters of data.
std::optional<Text> Code11Check(TextView data);
// Always both. Descriptions differ on the modulus of the second, 9 or 11.
Text Code11Checks(int secondModulus, TextView data);
std::optional<Text> Code39Check(TextView data);
// Over the Code 39 characters that the text is written with.
std::optional<Text> Code39ExtendedCheck(TextView text);
// The characters C and K over symbol character values; shifts are tokens, see full_ascii.h.
std::optional<Text> Code93Check(TextView data);
std::optional<Text> IdentcodeCheck(TextView digits);
std::optional<Text> MsiCheck(TextView digits);
std::optional<Text> OpcCheck(TextView digits);
// Of seven digits, or of six in the old form. "10" for numbers that are never assigned.
std::optional<Text> PznCheck(TextView digits);
std::optional<Text> Rm4sccCheck(TextView data);
// UPU S10, over the first eight digits.
std::optional<Text> SwissPostParcelCheck(TextView digits);
// What belongs at the ninth place of a vehicle identification number.
std::optional<Text> VinCheck(TextView vin);
// Symbol character values as character codes; both check values in decimal, "17;93".
std::optional<Text> Code16KCheck(TextView values);

enum class Blank { IsNothing, IsData };

// Holds a data text for one of the algorithms above.
template <std::optional<Text> (*Compute)(TextView), Blank blank = Blank::IsNothing>
class CheckSumCalculator final : public ICheckSumCalculator {
 public:
  explicit CheckSumCalculator(TextView data) : data_(data) {}
  std::optional<Text> ComputeCheckText() const override {
    if (data_.empty() || (blank == Blank::IsNothing && IsBlank(data_))) return std::nullopt;
    return Compute(data_);
  }

 private:
  const Text data_;
};

using Code128CheckCalculator = CheckSumCalculator<Code128Check, Blank::IsData>;
using Gs1Code128CheckCalculator = Code128CheckCalculator;
using Ean14CheckCalculator = Code128CheckCalculator;
using Scc14CheckCalculator = Code128CheckCalculator;
using Sscc18CheckCalculator = Code128CheckCalculator;
using Ean128CheckCalculator = Code128CheckCalculator;
using AustralianPosteParcelCheckCalculator = Code128CheckCalculator;

using GtinCheckCalculator = CheckSumCalculator<GtinCheck>;
using Ean8CheckCalculator = GtinCheckCalculator;
using Ean13CheckCalculator = GtinCheckCalculator;
using UpcaCheckCalculator = GtinCheckCalculator;
using UpceCheckCalculator = GtinCheckCalculator;
using IsbnCheckCalculator = GtinCheckCalculator;
using IssnCheckCalculator = GtinCheckCalculator;
using IsmnCheckCalculator = GtinCheckCalculator;
using DatabarCheckCalculator = GtinCheckCalculator;
using DatabarLimitedCheckCalculator = GtinCheckCalculator;
using DatabarExpandedCheckCalculator = GtinCheckCalculator;
using Standard2of5CheckCalculator = GtinCheckCalculator;
using Interleaved2of5CheckCalculator = GtinCheckCalculator;
using Matrix2of5CheckCalculator = GtinCheckCalculator;
using Iata2of5CheckCalculator = GtinCheckCalculator;
using Itf14CheckCalculator = GtinCheckCalculator;
using ItalianPost25CheckCalculator = GtinCheckCalculator;

using Code11CheckCalculator = CheckSumCalculator<Code11Check>;
using Code39CheckCalculator = CheckSumCalculator<Code39Check, Blank::IsData>;
using Code39ExtendedCheckCalculator = CheckSumCalculator<Code39ExtendedCheck, Blank::IsData>;
using Code93CheckCalculator = CheckSumCalculator<Code93Check, Blank::IsData>;
using Code93ExtendedCheckCalculator = Code93CheckCalculator;
using IdentcodeCheckCalculator = CheckSumCalculator<IdentcodeCheck>;
using LeitcodeCheckCalculator = IdentcodeCheckCalculator;
using MsiCheckCalculator = CheckSumCalculator<MsiCheck>;
using OpcCheckCalculator = CheckSumCalculator<OpcCheck>;
using PznCheckCalculator = CheckSumCalculator<PznCheck>;
using Rm4sccCheckCalculator = CheckSumCalculator<Rm4sccCheck>;
using SwissPostParcelCheckCalculator = CheckSumCalculator<SwissPostParcelCheck>;
using VinCheckCalculator = CheckSumCalculator<VinCheck>;
using Code16KCheckCalculator = CheckSumCalculator<Code16KCheck, Blank::IsData>;

}  // namespace korvo::symbology
