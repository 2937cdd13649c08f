#include "symbology/types.h"

#include <algorithm>
#include <iterator>
#include <string>

#include "common/errors.h"

namespace korvo {
namespace {

struct TypeRow {
  std::string_view name;
  SymbologyType symbology;
  std::optional<BarCodeReadType> readType;
};

// Row i belongs to the BarCodeType i + 1.
constexpr TypeRow kTypes[] = {
    {"Codabar", SymbologyType::Codabar, BarCodeReadType::Codabar},
    {"Code11", SymbologyType::Code11, BarCodeReadType::Code11},
    {"Code25", SymbologyType::Standard2of5, BarCodeReadType::Standard2of5},
    {"Interleaved25", SymbologyType::Interleaved2of5, BarCodeReadType::Interleaved2of5},
    {"Code39", SymbologyType::Code39Standard, BarCodeReadType::Code39Standard},
    {"Code39Extended", SymbologyType::Code39Extended, BarCodeReadType::Code39Extended},
    {"Code93", SymbologyType::Code93Standard, BarCodeReadType::Code93Standard},
    {"Code93Extended", SymbologyType::Code93Extended, BarCodeReadType::Code93Extended},
    {"Code128", SymbologyType::Code128, BarCodeReadType::Code128},
    {"EAN8", SymbologyType::EAN8, BarCodeReadType::EAN8},
    {"EAN13", SymbologyType::EAN13, BarCodeReadType::EAN13},
    {"EAN128", SymbologyType::EAN128, std::nullopt},
    {"EAN14", SymbologyType::EAN14, BarCodeReadType::EAN14},
    {"SCC14", SymbologyType::SCC14, BarCodeReadType::SCC14},
    {"SSCC18", SymbologyType::SSCC18, BarCodeReadType::SSCC18},
    {"ITF14", SymbologyType::ITF14, BarCodeReadType::ITF14},
    {"ITF6", SymbologyType::ITF6, BarCodeReadType::ITF6},
    {"UPCA", SymbologyType::UPCA, BarCodeReadType::UPCA},
    {"UPCE", SymbologyType::UPCE, BarCodeReadType::UPCE},
    {"PostNet", SymbologyType::Postnet, BarCodeReadType::Postnet},
    {"Planet", SymbologyType::Planet, BarCodeReadType::Planet},
    {"MSI", SymbologyType::MSI, BarCodeReadType::MSI},
    {"DataMatrix", SymbologyType::DataMatrix, BarCodeReadType::DataMatrix},
    {"QRCode", SymbologyType::QR, BarCodeReadType::QR},
    {"Pdf417", SymbologyType::Pdf417, BarCodeReadType::Pdf417},
    {"Pdf417Macro", SymbologyType::MacroPdf417, BarCodeReadType::MacroPdf417},
    {"RSS14", SymbologyType::DatabarOmniDirectional, BarCodeReadType::DatabarOmniDirectional},
    {"RSS14Truncated", SymbologyType::DatabarTruncated, BarCodeReadType::DatabarTruncated},
    {"RSSLimited", SymbologyType::DatabarLimited, BarCodeReadType::DatabarLimited},
    {"RSSExpanded", SymbologyType::DatabarExpanded, BarCodeReadType::DatabarExpanded},
    {"USPS", SymbologyType::OneCode, BarCodeReadType::OneCode},
    {"SwissPostParcel", SymbologyType::SwissPostParcel, BarCodeReadType::SwissPostParcel},
    {"PZN", SymbologyType::PZN, BarCodeReadType::PZN},
    {"OPC", SymbologyType::OPC, BarCodeReadType::OPC},
    {"DeutschePostIdentcode", SymbologyType::DeutschePostIdentcode,
     BarCodeReadType::DeutschePostIdentcode},
    {"DeutschePostLeitcode", SymbologyType::DeutschePostLeitcode,
     BarCodeReadType::DeutschePostLeitcode},
    {"RoyalMail4State", SymbologyType::RM4SCC, BarCodeReadType::RM4SCC},
    {"SingaporePost4State", SymbologyType::SingaporePost, std::nullopt},
    {"Aztec", SymbologyType::Aztec, BarCodeReadType::Aztec},
    {"MicroQR", SymbologyType::MicroQR, BarCodeReadType::MicroQR},
};

struct ReadTypeName {
  BarCodeReadType type;
  std::string_view name;
};

constexpr ReadTypeName kReadTypeNames[] = {
    {BarCodeReadType::Codabar, "Codabar"},
    {BarCodeReadType::Code11, "Code11"},
    {BarCodeReadType::Code39Standard, "Code39Standard"},
    {BarCodeReadType::Code39Extended, "Code39Extended"},
    {BarCodeReadType::Code93Standard, "Code93Standard"},
    {BarCodeReadType::Code93Extended, "Code93Extended"},
    {BarCodeReadType::Code128, "Code128"},
    {BarCodeReadType::GS1Code128, "GS1Code128"},
    {BarCodeReadType::EAN8, "EAN8"},
    {BarCodeReadType::EAN13, "EAN13"},
    {BarCodeReadType::EAN14, "EAN14"},
    {BarCodeReadType::SCC14, "SCC14"},
    {BarCodeReadType::SSCC18, "SSCC18"},
    {BarCodeReadType::UPCA, "UPCA"},
    {BarCodeReadType::UPCE, "UPCE"},
    {BarCodeReadType::ISBN, "ISBN"},
    {BarCodeReadType::Standard2of5, "Standard2of5"},
    {BarCodeReadType::Interleaved2of5, "Interleaved2of5"},
    {BarCodeReadType::Matrix2of5, "Matrix2of5"},
    {BarCodeReadType::ItalianPost25, "ItalianPost25"},
    {BarCodeReadType::IATA2of5, "IATA2of5"},
    {BarCodeReadType::ITF14, "ITF14"},
    {BarCodeReadType::ITF6, "ITF6"},
    {BarCodeReadType::MSI, "MSI"},
    {BarCodeReadType::VIN, "VIN"},
    {BarCodeReadType::DeutschePostIdentcode, "DeutschePostIdentcode"},
    {BarCodeReadType::DeutschePostLeitcode, "DeutschePostLeitcode"},
    {BarCodeReadType::OPC, "OPC"},
    {BarCodeReadType::PZN, "PZN"},
    {BarCodeReadType::Pharmacode, "Pharmacode"},
    {BarCodeReadType::DataMatrix, "DataMatrix"},
    {BarCodeReadType::GS1DataMatrix, "GS1DataMatrix"},
    {BarCodeReadType::QR, "QR"},
    {BarCodeReadType::Aztec, "Aztec"},
    {BarCodeReadType::Pdf417, "Pdf417"},
    {BarCodeReadType::MacroPdf417, "MacroPdf417"},
    {BarCodeReadType::MicroPdf417, "MicroPdf417"},
    {BarCodeReadType::AustraliaPost, "AustraliaPost"},
    {BarCodeReadType::Postnet, "Postnet"},
    {BarCodeReadType::Planet, "Planet"},
    {BarCodeReadType::OneCode, "OneCode"},
    {BarCodeReadType::RM4SCC, "RM4SCC"},
    {BarCodeReadType::DatabarOmniDirectional, "DatabarOmniDirectional"},
    {BarCodeReadType::DatabarTruncated, "DatabarTruncated"},
    {BarCodeReadType::DatabarLimited, "DatabarLimited"},
    {BarCodeReadType::DatabarExpanded, "DatabarExpanded"},
    {BarCodeReadType::PatchCode, "PatchCode"},
    {BarCodeReadType::ISSN, "ISSN"},
    {BarCodeReadType::ISMN, "ISMN"},
    {BarCodeReadType::Supplement, "Supplement"},
    {BarCodeReadType::AustralianPosteParcel, "AustralianPosteParcel"},
    {BarCodeReadType::SwissPostParcel, "SwissPostParcel"},
    {BarCodeReadType::Code16K, "Code16K"},
    {BarCodeReadType::MicroQR, "MicroQR"},
    {BarCodeReadType::AllSupportedTypes, "AllSupportedTypes"},
};

const TypeRow* RowOf(BarCodeType type) {
  const auto value = static_cast<int64_t>(type);
  return value >= 1 && value <= std::ssize(kTypes) ? &kTypes[value - 1] : nullptr;
}

}  // namespace

SymbologyType ToSymbologyFlag(BarCodeType type) {
  const TypeRow* row = RowOf(type);
  return row ? row->symbology : SymbologyType::Codabar;
}

BarCodeType FromSymbologyFlag(SymbologyType symbology) {
  const auto* row = std::ranges::find(kTypes, symbology, &TypeRow::symbology);
  return row == std::end(kTypes) ? BarCodeType::Codabar
                                 : static_cast<BarCodeType>(row - std::begin(kTypes) + 1);
}

BarCodeReadType ToReadTypeFlag(BarCodeType type) {
  const TypeRow* row = RowOf(type);
  if (!row) {
    throw Exception("The barcode type " + std::to_string(static_cast<int64_t>(type)) +
                    " is not one of the types 1 to 40.");
  }
  if (!row->readType)
    throw Exception("The barcode type " + std::string(row->name) + " cannot be read.");
  return *row->readType;
}

std::string_view NameOf(BarCodeType type) {
  const TypeRow* row = RowOf(type);
  return row ? row->name : std::string_view();
}

std::string_view NameOf(BarCodeReadType type) {
  const auto* entry = std::ranges::find(kReadTypeNames, type, &ReadTypeName::type);
  return entry == std::end(kReadTypeNames) ? std::string_view() : entry->name;
}

}  // namespace korvo
