#pragma once

#include <cstdint>
#include <string_view>

namespace korvo {

// Every symbology: its bit for the writers and its bit for the readers. Callers know these numbers;
// a new symbology takes the next bit that is free.
#define KORVO_SYMBOLOGIES(T)        \
  T(Codabar, 0, 0)                  \
  T(Code11, 1, 1)                   \
  T(Code39Standard, 2, 2)           \
  T(Code39Extended, 3, 3)           \
  T(Code93Standard, 4, 4)           \
  T(Code93Extended, 5, 5)           \
  T(Code128, 6, 6)                  \
  T(GS1Code128, 7, 7)               \
  T(EAN8, 8, 8)                     \
  T(EAN13, 9, 9)                    \
  T(EAN14, 10, 10)                  \
  T(SCC14, 11, 11)                  \
  T(SSCC18, 12, 12)                 \
  T(UPCA, 13, 13)                   \
  T(UPCE, 14, 14)                   \
  T(ISBN, 15, 15)                   \
  T(ISSN, 16, 47)                   \
  T(ISMN, 17, 48)                   \
  T(Standard2of5, 18, 16)           \
  T(Interleaved2of5, 19, 17)        \
  T(Matrix2of5, 20, 18)             \
  T(ItalianPost25, 21, 19)          \
  T(IATA2of5, 22, 20)               \
  T(ITF14, 23, 21)                  \
  T(ITF6, 24, 22)                   \
  T(MSI, 25, 23)                    \
  T(VIN, 26, 24)                    \
  T(DeutschePostIdentcode, 27, 25)  \
  T(DeutschePostLeitcode, 28, 26)   \
  T(OPC, 29, 27)                    \
  T(PZN, 30, 28)                    \
  T(Code16K, 31, 52)                \
  T(Pharmacode, 32, 29)             \
  T(DataMatrix, 33, 30)             \
  T(QR, 34, 32)                     \
  T(Aztec, 35, 33)                  \
  T(Pdf417, 36, 34)                 \
  T(MacroPdf417, 37, 35)            \
  T(AustraliaPost, 38, 37)          \
  T(Postnet, 39, 38)                \
  T(Planet, 40, 39)                 \
  T(OneCode, 41, 40)                \
  T(RM4SCC, 42, 41)                 \
  T(DatabarOmniDirectional, 43, 42) \
  T(DatabarTruncated, 44, 43)       \
  T(DatabarLimited, 45, 44)         \
  T(DatabarExpanded, 46, 45)        \
  T(SingaporePost, 47, kNoBit)      \
  T(GS1DataMatrix, 48, 31)          \
  T(AustralianPosteParcel, 49, 50)  \
  T(SwissPostParcel, 50, 51)        \
  T(EAN128, 52, kNoBit)             \
  T(MicroQR, 53, 53)                \
  T(MicroPdf417, kNoBit, 36)        \
  T(PatchCode, kNoBit, 46)          \
  T(Supplement, kNoBit, 49)

// What callers may draw or look for: their name for it, its number and the symbology.
#define KORVO_BARCODE_TYPES(T)                        \
  T(Codabar, 1, Codabar)                              \
  T(Code11, 2, Code11)                                \
  T(Code25, 3, Standard2of5)                          \
  T(Interleaved25, 4, Interleaved2of5)                \
  T(Code39, 5, Code39Standard)                        \
  T(Code39Extended, 6, Code39Extended)                \
  T(Code93, 7, Code93Standard)                        \
  T(Code93Extended, 8, Code93Extended)                \
  T(Code128, 9, Code128)                              \
  T(EAN8, 10, EAN8)                                   \
  T(EAN13, 11, EAN13)                                 \
  T(EAN128, 12, EAN128)                               \
  T(EAN14, 13, EAN14)                                 \
  T(SCC14, 14, SCC14)                                 \
  T(SSCC18, 15, SSCC18)                               \
  T(ITF14, 16, ITF14)                                 \
  T(ITF6, 17, ITF6)                                   \
  T(UPCA, 18, UPCA)                                   \
  T(UPCE, 19, UPCE)                                   \
  T(PostNet, 20, Postnet)                             \
  T(Planet, 21, Planet)                               \
  T(MSI, 22, MSI)                                     \
  T(DataMatrix, 23, DataMatrix)                       \
  T(QRCode, 24, QR)                                   \
  T(Pdf417, 25, Pdf417)                               \
  T(Pdf417Macro, 26, MacroPdf417)                     \
  T(RSS14, 27, DatabarOmniDirectional)                \
  T(RSS14Truncated, 28, DatabarTruncated)             \
  T(RSSLimited, 29, DatabarLimited)                   \
  T(RSSExpanded, 30, DatabarExpanded)                 \
  T(USPS, 31, OneCode)                                \
  T(SwissPostParcel, 32, SwissPostParcel)             \
  T(PZN, 33, PZN)                                     \
  T(OPC, 34, OPC)                                     \
  T(DeutschePostIdentcode, 35, DeutschePostIdentcode) \
  T(DeutschePostLeitcode, 36, DeutschePostLeitcode)   \
  T(RoyalMail4State, 37, RM4SCC)                      \
  T(SingaporePost4State, 38, SingaporePost)           \
  T(Aztec, 39, Aztec)                                 \
  T(MicroQR, 40, MicroQR)

#define KORVO_TYPE(name, number, symbology) name = number,
enum class BarCodeType : int64_t { KORVO_BARCODE_TYPES(KORVO_TYPE) };
#undef KORVO_TYPE

constexpr int kNoBit = -1;
constexpr int64_t Bit(int place) { return place == kNoBit ? 0 : int64_t{1} << place; }

// The generator's key. What only readers know has none.
#define KORVO_TYPE(name, writers, readers) name = Bit(writers),
enum class SymbologyType : int64_t { KORVO_SYMBOLOGIES(KORVO_TYPE) };
#undef KORVO_TYPE

// The reader's key, and what a result says it is. What is only drawn has none.
#define KORVO_TYPE(name, writers, readers) name = Bit(readers),
#define KORVO_OR(name, writers, readers) | Bit(readers)
enum class BarCodeReadType : int64_t {
  KORVO_SYMBOLOGIES(KORVO_TYPE)
  // Whoever wants Micro QR Codes asks for them.
  AllSupportedTypes = (0 KORVO_SYMBOLOGIES(KORVO_OR)) & ~MicroQR,
};
#undef KORVO_OR
#undef KORVO_TYPE

constexpr BarCodeReadType operator|(BarCodeReadType a, BarCodeReadType b) {
  return static_cast<BarCodeReadType>(static_cast<int64_t>(a) | static_cast<int64_t>(b));
}
constexpr BarCodeReadType operator&(BarCodeReadType a, BarCodeReadType b) {
  return static_cast<BarCodeReadType>(static_cast<int64_t>(a) & static_cast<int64_t>(b));
}
constexpr BarCodeReadType Without(BarCodeReadType set, BarCodeReadType types) {
  return static_cast<BarCodeReadType>(static_cast<int64_t>(set) & ~static_cast<int64_t>(types));
}
constexpr bool Contains(BarCodeReadType set, BarCodeReadType types) {
  return (set & types) != BarCodeReadType{0};
}

// Whatever is not one of the types becomes Codabar.
SymbologyType ToSymbologyFlag(BarCodeType type);
// 0 for what is only read, and for whatever is not one of the types.
SymbologyType ToSymbologyFlag(BarCodeReadType type);
BarCodeType FromSymbologyFlag(SymbologyType symbology);
// Throws for what is only drawn and for whatever is not one of the types.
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
