#include "symbology/check_characters.h"

#include <algorithm>
#include <iterator>
#include <string>
#include <vector>

#include "common/errors.h"
#include "common/numbers.h"
#include "symbology/element_patterns.h"
#include "symbology/full_ascii.h"

namespace korvo::symbology {
namespace {

int DigitValue(char16_t c) {
  if (!IsDigit(c)) throw FormatException("\"" + ToUtf8(TextView(&c, 1)) + "\" is not a digit.");
  return c - u'0';
}

Text Decimal(int value) { return FromUtf8(std::to_string(value)); }

// The digit that lifts `sum` to a multiple of 10.
Text ToTen(int64_t sum) { return Decimal(static_cast<int>((10 - sum % 10) % 10)); }

int DigitSum(int value) { return value / 10 + value % 10; }

// Weights 1 to `weights` from the right, again and again.
int WeightedFromRight(const std::vector<int>& values, int weights, int modulus) {
  int64_t sum = 0;
  int weight = 0;
  for (auto value = values.rbegin(); value != values.rend(); ++value) {
    weight = weight % weights + 1;
    sum += int64_t{*value} * weight;
  }
  return static_cast<int>(sum % modulus);
}

using Creator = std::unique_ptr<ICheckSumCalculator> (*)(TextView text);

template <typename Calculator>
std::unique_ptr<ICheckSumCalculator> Create(TextView text) {
  return std::make_unique<Calculator>(text);
}

struct CheckRow {
  std::optional<SymbologyType> symbology;
  std::optional<BarCodeReadType> readType;
  Creator create;
};

using S = SymbologyType;
using R = BarCodeReadType;

constexpr CheckRow kChecks[] = {
    {S::Code11, R::Code11, Create<Code11CheckCalculator>},
    {S::Code39Standard, R::Code39Standard, Create<Code39CheckCalculator>},
    {S::Code39Extended, R::Code39Extended, Create<Code39ExtendedCheckCalculator>},
    {S::Code93Standard, R::Code93Standard, Create<Code93CheckCalculator>},
    {S::Code93Extended, R::Code93Extended, Create<Code93ExtendedCheckCalculator>},
    {S::Code128, R::Code128, Create<Code128CheckCalculator>},
    {S::GS1Code128, R::GS1Code128, Create<Gs1Code128CheckCalculator>},
    {S::EAN8, R::EAN8, Create<Ean8CheckCalculator>},
    {S::EAN13, R::EAN13, Create<Ean13CheckCalculator>},
    {S::EAN14, R::EAN14, Create<Ean14CheckCalculator>},
    {S::SCC14, R::SCC14, Create<Scc14CheckCalculator>},
    {S::SSCC18, R::SSCC18, Create<Sscc18CheckCalculator>},
    {S::UPCA, R::UPCA, Create<UpcaCheckCalculator>},
    {S::UPCE, R::UPCE, Create<UpceCheckCalculator>},
    {S::ISBN, R::ISBN, Create<IsbnCheckCalculator>},
    {S::ISSN, R::ISSN, Create<IssnCheckCalculator>},
    {S::ISMN, R::ISMN, Create<IsmnCheckCalculator>},
    {S::Standard2of5, R::Standard2of5, Create<Standard2of5CheckCalculator>},
    {S::Interleaved2of5, R::Interleaved2of5, Create<Interleaved2of5CheckCalculator>},
    {S::Matrix2of5, R::Matrix2of5, Create<Matrix2of5CheckCalculator>},
    {S::ItalianPost25, R::ItalianPost25, Create<ItalianPost25CheckCalculator>},
    {S::IATA2of5, R::IATA2of5, Create<Iata2of5CheckCalculator>},
    {S::ITF14, R::ITF14, Create<Itf14CheckCalculator>},
    {S::MSI, R::MSI, Create<MsiCheckCalculator>},
    {S::VIN, R::VIN, Create<VinCheckCalculator>},
    {S::DeutschePostIdentcode, R::DeutschePostIdentcode, Create<IdentcodeCheckCalculator>},
    {S::DeutschePostLeitcode, R::DeutschePostLeitcode, Create<LeitcodeCheckCalculator>},
    {S::OPC, R::OPC, Create<OpcCheckCalculator>},
    {S::PZN, R::PZN, Create<PznCheckCalculator>},
    {S::Code16K, R::Code16K, Create<Code16KCheckCalculator>},
    {S::RM4SCC, {}, Create<Rm4sccCheckCalculator>},
    {S::DatabarOmniDirectional, R::DatabarOmniDirectional, Create<DatabarCheckCalculator>},
    {S::DatabarTruncated, R::DatabarTruncated, Create<DatabarCheckCalculator>},
    {S::DatabarLimited, R::DatabarLimited, Create<DatabarLimitedCheckCalculator>},
    {{}, R::DatabarExpanded, Create<DatabarExpandedCheckCalculator>},
    {S::AustralianPosteParcel, {}, Create<AustralianPosteParcelCheckCalculator>},
    {S::SwissPostParcel, R::SwissPostParcel, Create<SwissPostParcelCheckCalculator>},
    {S::EAN128, {}, Create<Ean128CheckCalculator>},
};

template <typename Type>
std::unique_ptr<ICheckSumCalculator> CreateBy(std::optional<Type> CheckRow::*key, Type type,
                                              TextView text) {
  if (text.empty()) return nullptr;
  const auto* row = std::ranges::find(kChecks, type, key);
  if (row == std::end(kChecks)) {
    throw BarcodeException("The symbology " + std::to_string(static_cast<int64_t>(type)) +
                           " has no check characters.");
  }
  return row->create(text);
}

}  // namespace

std::unique_ptr<ICheckSumCalculator> CheckSumFactory::CreateForSymbology(SymbologyType type,
                                                                         TextView text) {
  return CreateBy(&CheckRow::symbology, type, text);
}

std::unique_ptr<ICheckSumCalculator> CheckSumFactory::CreateForReadType(BarCodeReadType type,
                                                                        TextView text) {
  return CreateBy(&CheckRow::readType, type, text);
}

std::unique_ptr<ICheckSumCalculator> CheckSumFactory::CreateForSymbologyIfApplicable(
    SymbologyType type, TextView text) {
  return type == SymbologyType::Codabar ? nullptr : CreateForSymbology(type, text);
}

std::unique_ptr<ICheckSumCalculator> CheckSumFactory::CreateForReadTypeIfApplicable(
    BarCodeReadType type, TextView text) {
  return ReadTypeHasNoCheck(type) ? nullptr : CreateForReadType(type, text);
}

bool CheckSumFactory::ReadTypeHasNoCheck(BarCodeReadType type) {
  return type == R::Codabar || type == R::ITF6 || type == R::Pharmacode;
}

std::optional<Text> Code128Check(TextView codewords) {
  int64_t sum = codewords.front();
  for (size_t i = 1; i < codewords.size(); ++i) sum += static_cast<int64_t>(codewords[i] * i);
  return Text(1, static_cast<char16_t>(sum % 103));
}

std::optional<Text> GtinCheck(TextView digits) {
  int64_t sum = 0;
  int weight = 3;
  for (auto c = digits.rbegin(); c != digits.rend(); ++c, weight = 4 - weight) {
    sum += DigitValue(*c) * weight;
  }
  return ToTen(sum);
}

std::optional<Text> Code11Check(TextView data) {
  const Text both = Code11Checks(9, data);  // as it has always been here
  return both.substr(0, data.size() > 9 ? 2 : 1);
}

Text Code11Checks(int secondModulus, TextView data) {
  std::vector<int> values;
  for (const char16_t c : data) values.push_back(c == u'-' ? 10 : DigitValue(c));
  values.push_back(WeightedFromRight(values, 10, 11));
  return {kCode11Alphabet[values.back()],
          kCode11Alphabet[WeightedFromRight(values, 9, secondModulus)]};
}

std::optional<Text> Code39Check(TextView data) {
  size_t sum = 0;
  for (const char16_t c : data) {
    const size_t value = kCode39Alphabet.find(c);
    if (value == TextView::npos) {
      throw FormatException("\"" + ToUtf8(TextView(&c, 1)) + "\" is not a Code 39 character.");
    }
    sum += value;
  }
  return Text(1, kCode39Alphabet[sum % kCode39Alphabet.size()]);
}

std::optional<Text> Code39ExtendedCheck(TextView text) {
  return Code39Check(ExpandFullAscii39(text));
}

std::optional<Text> Code93Check(TextView data) {
  std::vector<int> values = Code93Values(data);
  const int c = WeightedFromRight(values, 20, 47);
  values.push_back(c);
  const int k = WeightedFromRight(values, 15, 47);
  return Code93Character(c) + Code93Character(k);
}

std::optional<Text> IdentcodeCheck(TextView digits) {
  int64_t sum = 0;
  int weight = 4;
  for (const char16_t c : digits) {
    sum += DigitValue(c) * weight;
    weight = 13 - weight;
  }
  return ToTen(sum);
}

std::optional<Text> MsiCheck(TextView digits) {
  int64_t sum = 0;
  bool isDoubled = true;
  for (auto c = digits.rbegin(); c != digits.rend(); ++c, isDoubled = !isDoubled) {
    sum += isDoubled ? DigitSum(2 * DigitValue(*c)) : DigitValue(*c);
  }
  return ToTen(sum);
}

std::optional<Text> OpcCheck(TextView digits) {
  int64_t sum = 0;
  int weight = 2;
  for (const char16_t c : digits) {
    sum += DigitSum(weight * DigitValue(c));
    weight = 3 - weight;
  }
  return ToTen(sum);
}

std::optional<Text> PznCheck(TextView digits) {
  int64_t weight = digits.size() == 7 ? 1 : 2;
  int64_t sum = 0;
  for (const char16_t c : digits) sum += DigitValue(c) * weight++;
  return Decimal(static_cast<int>(sum % 11));
}

std::optional<Text> Rm4sccCheck(TextView data) {
  constexpr TextView kTable = kCode39Alphabet.substr(0, 36);  // six rows of six
  size_t row = 0, column = 0;
  for (const char16_t c : data) {
    const size_t index = kTable.find(c);
    if (index == TextView::npos) continue;
    row += index / 6 + 1;
    column += index % 6 + 1;
  }
  return Text(1, kTable[(row + 5) % 6 * 6 + (column + 5) % 6]);
}

std::optional<Text> SwissPostParcelCheck(TextView digits) {
  constexpr int kWeights[] = {8, 6, 4, 2, 3, 5, 9, 7};
  int sum = 0;
  for (int i = 0; i < std::ssize(kWeights); ++i) sum += kWeights[i] * DigitValue(At(digits, i));
  const int rest = sum % 11;
  return Decimal(rest == 0 ? 5 : rest == 1 ? 0 : 11 - rest);
}

std::optional<Text> VinCheck(TextView vin) {
  constexpr int kWeights[] = {8, 7, 6, 5, 4, 3, 2, 10, 0, 9, 8, 7, 6, 5, 4, 3, 2};
  // By letter; I, O and Q do not occur.
  constexpr int kLetterValues[] = {1, 2, 3, 4, 5, 6, 7, 8, 0, 1, 2, 3, 4,
                                   5, 0, 7, 0, 9, 2, 3, 4, 5, 6, 7, 8, 9};
  if (vin.size() != std::size(kWeights)) return std::nullopt;
  int sum = 0;
  for (size_t i = 0; i < vin.size(); ++i) {
    const char16_t c = vin[i];
    const int value = IsDigit(c) ? c - u'0' : c >= u'A' && c <= u'Z' ? kLetterValues[c - u'A'] : 0;
    sum += kWeights[i] * value;
  }
  return sum % 11 == 10 ? Text(u"X") : Decimal(sum % 11);
}

std::optional<Text> Code16KCheck(TextView values) {
  int64_t first = 0, second = 0;
  for (size_t i = 0; i < values.size(); ++i) {
    first += static_cast<int64_t>(values[i] * (i + 2));
    second += static_cast<int64_t>(values[i] * (i + 1));
  }
  first %= 107;
  second += first * (std::ssize(values) + 1);
  return Decimal(static_cast<int>(first)) + u";" + Decimal(static_cast<int>(second % 107));
}

}  // namespace korvo::symbology
