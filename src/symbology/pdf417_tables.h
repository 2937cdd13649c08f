#pragma once

#include <array>
#include <cstdint>

#include "common/text.h"
#include "symbology/element_patterns.h"

// PDF417 (ISO/IEC 15438); MicroPDF417 has the same codewords.
namespace korvo::symbology {

inline constexpr int kPdf417Codewords = 929;

// The widths of four bars and four spaces, bar first, one hexadecimal digit each; together they are
// 17 modules. Row r of a symbol takes its codewords from table r % 3: clusters 0, 3 and 6.
extern const uint32_t kPdf417Patterns[3][kPdf417Codewords];
inline constexpr int kPdf417CodewordModules = 17;

inline constexpr Widths kPdf417Start = 0x81111113;
inline constexpr Widths kPdf417Stop = 0x711311121;  // one bar of a module in truncated symbols

struct Pdf417Limits {
  static constexpr int kMinRows = 3, kMaxRows = 90;
  static constexpr int kMinColumns = 1, kMaxColumns = 30;
  static constexpr int kMaxCodewords = 928;  // of a symbol, with those for error correction
  static constexpr int kMaxLevel = 8;
};

// For error correction level 0 to 8.
constexpr int Pdf417CheckCodewords(int level) { return 2 << level; }

// What the row indicators tell of a symbol. The left and the right one of a row are 30 * (row / 3)
// plus one of these: the left one's is number row % 3, the right one's the number before it, with
// the last before the first.
struct Pdf417RowIndicators {
  int rows, columns, level;

  constexpr int Value(int number) const {
    return number == 0 ? (rows - 1) / 3 : number == 1 ? 3 * level + (rows - 1) % 3 : columns - 1;
  }
  constexpr int Left(int row) const { return 30 * (row / 3) + Value(row % 3); }
  constexpr int Right(int row) const { return 30 * (row / 3) + Value((row + 2) % 3); }
};

// Codewords that are not data.
struct Pdf417Codeword {
  static constexpr uint16_t kTextLatch = 900;  // pads symbols too
  static constexpr uint16_t kByteLatch = 901;
  static constexpr uint16_t kNumericLatch = 902;
  static constexpr uint16_t kByteShift = 913;  // for one byte
  static constexpr uint16_t kComposite = 920;  // first, where GS1 composite data follows
  static constexpr uint16_t kReaderInitialisation = 921;
  static constexpr uint16_t kMacroTerminator = 922;     // ends the last symbol's control block
  static constexpr uint16_t kMacroOptionalField = 923;  // the field's number follows
  static constexpr uint16_t kFullByteLatch = 924;       // the number of bytes is a multiple of 6
  // Extended channel interpretations: the second has a number of two codewords.
  static constexpr uint16_t kUserInterpretation = 925;
  static constexpr uint16_t kGeneralInterpretation = 926;
  static constexpr uint16_t kCharacterSet = 927;
  static constexpr uint16_t kMacroControlBlock = 928;
};

// Text compaction. A sub-mode gives its characters the values of their places here; the remaining
// values below 30 lead to other sub-modes, and stand as U+0000.
inline constexpr TextView kPdf417Alpha = u"ABCDEFGHIJKLMNOPQRSTUVWXYZ ";
inline constexpr TextView kPdf417Lower = u"abcdefghijklmnopqrstuvwxyz ";
inline constexpr TextView kPdf417Mixed{u"0123456789&\r\t,:#-.$/+%*=^\0 ", 27};
inline constexpr TextView kPdf417Punctuation = u";<>@[\\]_`~!\r\t,:\n-.$/\"|*()?{}'";

// MicroPDF417 (ISO/IEC 24728). Bars and spaces of 10 modules tell the address of a row: 1 to 52,
// one more from row to row, and 1 behind 52. They stand at both ends of the row, the right one
// followed by a bar of a module; with three or four columns others stand behind the first column or
// the first two. A row with the left address a takes its codewords from table (a - 1) % 3.
struct MicroPdf417Size {
  int columns, rows, checkCodewords;
  int left, centre, right;  // addresses of the first row; centre is 0 where there is none

  constexpr int Codewords() const { return columns * rows; }
  constexpr int ColumnsBeforeCentre() const { return columns / 2; }
};

struct MicroPdf417Tables {
  static constexpr int kAddresses = 52, kAddressModules = 10;
  // In modules, of symbols with one to four columns.
  static constexpr std::array kWidths = {38, 55, 82, 99};
  // Address 1 first.
  static const Widths kOuterAddresses[kAddresses], kCentreAddresses[kAddresses];
  static const std::array<MicroPdf417Size, 34> kSizes;

  // The address of a row so many below the one with this address.
  static constexpr int Below(int address, int rows) {
    return (address - 1 + rows) % kAddresses + 1;
  }
};

}  // namespace korvo::symbology
