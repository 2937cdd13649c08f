#pragma once

#include "symbology/types.h"

// Which family of readers a set of types concerns.
namespace korvo::scanner::ReadTypeMask {

using enum BarCodeReadType;

inline constexpr BarCodeReadType kLinear =
    Codabar | Code11 | Code39Standard | Code39Extended | Code93Standard | Code93Extended | Code128 |
    GS1Code128 | EAN8 | EAN13 | EAN14 | SCC14 | SSCC18 | UPCA | UPCE | ISBN | ISSN | ISMN |
    Supplement | Standard2of5 | Interleaved2of5 | Matrix2of5 | ItalianPost25 | IATA2of5 | ITF14 |
    ITF6 | MSI | VIN | DeutschePostIdentcode | DeutschePostLeitcode | OPC | PZN | Pharmacode |
    DatabarOmniDirectional | DatabarTruncated | DatabarLimited | DatabarExpanded |
    AustralianPosteParcel | SwissPostParcel | Code16K | PatchCode;
inline constexpr BarCodeReadType kPostal = AustraliaPost | Postnet | Planet | OneCode | RM4SCC;
inline constexpr BarCodeReadType kQr = QR | MicroQR;
inline constexpr BarCodeReadType kDataMatrix = DataMatrix | GS1DataMatrix;
inline constexpr BarCodeReadType kStacked = Pdf417 | MacroPdf417;
inline constexpr BarCodeReadType kTwoDimensional =
    kDataMatrix | QR | Aztec | kStacked | MicroPdf417;

constexpr bool IsLinear(BarCodeReadType types) { return Contains(types, kLinear); }
constexpr bool IsPostal(BarCodeReadType types) { return Contains(types, kPostal); }
constexpr bool IsDataMatrix(BarCodeReadType types) { return Contains(types, DataMatrix); }
constexpr bool IsGs1DataMatrix(BarCodeReadType types) { return Contains(types, GS1DataMatrix); }
constexpr bool IsStacked(BarCodeReadType types) { return Contains(types, kStacked); }
constexpr bool NeedsTwoD(BarCodeReadType types) { return Contains(types, kTwoDimensional); }

}  // namespace korvo::scanner::ReadTypeMask
