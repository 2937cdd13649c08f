#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace korvo {

// What a caller puts into the settings or asks the scanner for.
enum class BarCodeType : int64_t {
  Codabar = 1,
  Code11 = 2,
  Code25 = 3,
  Interleaved25 = 4,
  Code39 = 5,
  Code39Extended = 6,
  Code93 = 7,
  Code93Extended = 8,
  Code128 = 9,
  EAN8 = 10,
  EAN13 = 11,
  EAN128 = 12,
  EAN14 = 13,
  SCC14 = 14,
  SSCC18 = 15,
  ITF14 = 16,
  ITF6 = 17,
  UPCA = 18,
  UPCE = 19,
  PostNet = 20,
  Planet = 21,
  MSI = 22,
  DataMatrix = 23,
  QRCode = 24,
  Pdf417 = 25,
  Pdf417Macro = 26,
  RSS14 = 27,
  RSS14Truncated = 28,
  RSSLimited = 29,
  RSSExpanded = 30,
  USPS = 31,
  SwissPostParcel = 32,
  PZN = 33,
  OPC = 34,
  DeutschePostIdentcode = 35,
  DeutschePostLeitcode = 36,
  RoyalMail4State = 37,
  SingaporePost4State = 38,
  Aztec = 39,
  MicroQR = 40,
};

// The generator's key: one bit for each symbology.
enum class SymbologyType : int64_t {
  Codabar = int64_t{1} << 0,
  Code11 = int64_t{1} << 1,
  Code39Standard = int64_t{1} << 2,
  Code39Extended = int64_t{1} << 3,
  Code93Standard = int64_t{1} << 4,
  Code93Extended = int64_t{1} << 5,
  Code128 = int64_t{1} << 6,
  GS1Code128 = int64_t{1} << 7,
  EAN8 = int64_t{1} << 8,
  EAN13 = int64_t{1} << 9,
  EAN14 = int64_t{1} << 10,
  SCC14 = int64_t{1} << 11,
  SSCC18 = int64_t{1} << 12,
  UPCA = int64_t{1} << 13,
  UPCE = int64_t{1} << 14,
  ISBN = int64_t{1} << 15,
  ISSN = int64_t{1} << 16,
  ISMN = int64_t{1} << 17,
  Standard2of5 = int64_t{1} << 18,
  Interleaved2of5 = int64_t{1} << 19,
  Matrix2of5 = int64_t{1} << 20,
  ItalianPost25 = int64_t{1} << 21,
  IATA2of5 = int64_t{1} << 22,
  ITF14 = int64_t{1} << 23,
  ITF6 = int64_t{1} << 24,
  MSI = int64_t{1} << 25,
  VIN = int64_t{1} << 26,
  DeutschePostIdentcode = int64_t{1} << 27,
  DeutschePostLeitcode = int64_t{1} << 28,
  OPC = int64_t{1} << 29,
  PZN = int64_t{1} << 30,
  Code16K = int64_t{1} << 31,
  Pharmacode = int64_t{1} << 32,
  DataMatrix = int64_t{1} << 33,
  QR = int64_t{1} << 34,
  Aztec = int64_t{1} << 35,
  Pdf417 = int64_t{1} << 36,
  MacroPdf417 = int64_t{1} << 37,
  AustraliaPost = int64_t{1} << 38,
  Postnet = int64_t{1} << 39,
  Planet = int64_t{1} << 40,
  OneCode = int64_t{1} << 41,
  RM4SCC = int64_t{1} << 42,
  DatabarOmniDirectional = int64_t{1} << 43,
  DatabarTruncated = int64_t{1} << 44,
  DatabarLimited = int64_t{1} << 45,
  DatabarExpanded = int64_t{1} << 46,
  SingaporePost = int64_t{1} << 47,
  GS1DataMatrix = int64_t{1} << 48,
  AustralianPosteParcel = int64_t{1} << 49,
  SwissPostParcel = int64_t{1} << 50,
  EAN128 = int64_t{1} << 52,
  MicroQR = int64_t{1} << 53,
};

// The reader's key, and what a result says it is: bit positions of its own.
enum class BarCodeReadType : int64_t {
  Codabar = int64_t{1} << 0,
  Code11 = int64_t{1} << 1,
  Code39Standard = int64_t{1} << 2,
  Code39Extended = int64_t{1} << 3,
  Code93Standard = int64_t{1} << 4,
  Code93Extended = int64_t{1} << 5,
  Code128 = int64_t{1} << 6,
  GS1Code128 = int64_t{1} << 7,
  EAN8 = int64_t{1} << 8,
  EAN13 = int64_t{1} << 9,
  EAN14 = int64_t{1} << 10,
  SCC14 = int64_t{1} << 11,
  SSCC18 = int64_t{1} << 12,
  UPCA = int64_t{1} << 13,
  UPCE = int64_t{1} << 14,
  ISBN = int64_t{1} << 15,
  Standard2of5 = int64_t{1} << 16,
  Interleaved2of5 = int64_t{1} << 17,
  Matrix2of5 = int64_t{1} << 18,
  ItalianPost25 = int64_t{1} << 19,
  IATA2of5 = int64_t{1} << 20,
  ITF14 = int64_t{1} << 21,
  ITF6 = int64_t{1} << 22,
  MSI = int64_t{1} << 23,
  VIN = int64_t{1} << 24,
  DeutschePostIdentcode = int64_t{1} << 25,
  DeutschePostLeitcode = int64_t{1} << 26,
  OPC = int64_t{1} << 27,
  PZN = int64_t{1} << 28,
  Pharmacode = int64_t{1} << 29,
  DataMatrix = int64_t{1} << 30,
  GS1DataMatrix = int64_t{1} << 31,
  QR = int64_t{1} << 32,
  Aztec = int64_t{1} << 33,
  Pdf417 = int64_t{1} << 34,
  MacroPdf417 = int64_t{1} << 35,
  MicroPdf417 = int64_t{1} << 36,
  AustraliaPost = int64_t{1} << 37,
  Postnet = int64_t{1} << 38,
  Planet = int64_t{1} << 39,
  OneCode = int64_t{1} << 40,
  RM4SCC = int64_t{1} << 41,
  DatabarOmniDirectional = int64_t{1} << 42,
  DatabarTruncated = int64_t{1} << 43,
  DatabarLimited = int64_t{1} << 44,
  DatabarExpanded = int64_t{1} << 45,
  PatchCode = int64_t{1} << 46,
  ISSN = int64_t{1} << 47,
  ISMN = int64_t{1} << 48,
  Supplement = int64_t{1} << 49,
  AustralianPosteParcel = int64_t{1} << 50,
  SwissPostParcel = int64_t{1} << 51,
  Code16K = int64_t{1} << 52,
  MicroQR = int64_t{1} << 53,
  AllSupportedTypes = 0x1FFFFFFFFFFFFF,  // all but MicroQR
};

constexpr BarCodeReadType operator|(BarCodeReadType a, BarCodeReadType b) {
  return static_cast<BarCodeReadType>(static_cast<int64_t>(a) | static_cast<int64_t>(b));
}
constexpr BarCodeReadType operator&(BarCodeReadType a, BarCodeReadType b) {
  return static_cast<BarCodeReadType>(static_cast<int64_t>(a) & static_cast<int64_t>(b));
}
constexpr bool Contains(BarCodeReadType set, BarCodeReadType types) {
  return (set & types) != BarCodeReadType{0};
}

// Whatever is not one of the 40 types becomes Codabar.
SymbologyType ToSymbologyFlag(BarCodeType type);
BarCodeType FromSymbologyFlag(SymbologyType symbology);
// Throws for EAN128, SingaporePost4State and whatever is not one of the 40 types.
BarCodeReadType ToReadTypeFlag(BarCodeType type);

// The member's name ("Code128"); empty for a combination or a bit without a name.
std::string_view NameOf(BarCodeType type);
std::string_view NameOf(BarCodeReadType type);

enum class CodabarChar : uint16_t { A = 'A', B = 'B', C = 'C', D = 'D' };
enum class Pdf417DataMode : int32_t { Auto = 0, Text = 1, Numeric = 2, Byte = 3 };
enum class Pdf417ECL : int32_t {
  Level0,
  Level1,
  Level2,
  Level3,
  Level4,
  Level5,
  Level6,
  Level7,
  Level8
};
enum class QRCodeDataMode : int32_t { Auto = 0, Numeric = 1, AlphaNumber = 2, Byte = 4 };
enum class QRCodeECL : int32_t { L = 0, M = 1, Q = 2, H = 3 };
enum class ResolutionType : int32_t { Graphics = 0, UseDpi = 1, Printer = 2 };

// Whether check characters are added where the symbology leaves a choice.
enum class CheckSumMode : int32_t { BySymbology = 1, Always = 2, Never = 4 };
// Bearer bars: a frame around ITF-14, or only bars above and below it.
enum class ITF14BorderType : int32_t {};
enum class Code128SetMode : int32_t {};
enum class DataMatrixSymbolShape : int32_t {};
enum class GraphicsUnit : int32_t {
  Display = 1,  // 1/75 inch
  Pixel = 2,
  Point = 3,
  Inch = 4,
  Document = 5,  // 1/300 inch
  Millimeter = 6
};

}  // namespace korvo
