/*
 * Groups the barcode types into masks by family and asks a set of types about them.
 */
#pragma once

#include "symbology/types.h"

// Which family of readers a set of types concerns.
namespace korvo::scanner::ReadTypeMask {

using enum BarCodeReadType;

inline constexpr BarCodeReadType kPostal = AustraliaPost | Postnet | Planet | OneCode | RM4SCC;
inline constexpr BarCodeReadType kQr = QR | MicroQR;
inline constexpr BarCodeReadType kDataMatrix = DataMatrix | GS1DataMatrix;
inline constexpr BarCodeReadType kStacked = Pdf417 | MacroPdf417;
// A supported type named neither here nor in kPostal falls to kLinear, so a new family must be
// entered here to stay away from the linear readers.
inline constexpr BarCodeReadType kTwoDimensional =
    kDataMatrix | QR | Aztec | kStacked | MicroPdf417;
// All others. Each has a row in linear/reader_registry.cpp.
inline constexpr BarCodeReadType kLinear = Without(AllSupportedTypes, kPostal | kTwoDimensional);

constexpr bool IsLinear(BarCodeReadType types) { return Contains(types, kLinear); }
constexpr bool IsPostal(BarCodeReadType types) { return Contains(types, kPostal); }
constexpr bool IsOneDimensional(BarCodeReadType types) {
  // kLinear leaves the postal types out, so they are added again here.
  return Contains(types, kLinear | kPostal);
}
constexpr bool IsStacked(BarCodeReadType types) { return Contains(types, kStacked); }

}  // namespace korvo::scanner::ReadTypeMask
