#pragma once

#include <span>

#include "common/text.h"

// QR Code, versions 1 to 40 (ISO/IEC 18004). Levels are 0 to 3 for L, M, Q and H, as in QRCodeECL.
// A version or level outside these throws BarcodeException.
namespace korvo::symbology {

// How one version and level divides its codewords. Blocks of group 2 hold one data codeword more
// and come last; many symbols have none of them.
struct QrBlockRecord {
  int ecCodewordsPerBlock;
  int group1Blocks, group1DataCodewords;
  int group2Blocks, group2DataCodewords;

  int Blocks() const { return group1Blocks + group2Blocks; }
  int DataCodewords() const {
    return group1Blocks * group1DataCodewords + group2Blocks * group2DataCodewords;
  }
  int EcCodewords() const { return Blocks() * ecCodewordsPerBlock; }
};

struct QrBlockTable {
  static QrBlockRecord Get(int version, int level);
  // Data and error correction together, the same for all levels.
  static int TotalCodewords(int version);
};

struct QrVersionTable {
  static constexpr int kVersions = 40;

  // Modules along one side, without the quiet zone.
  static int Size(int version);
  // Row and column of the alignment patterns' centres, rising; empty for version 1. They stand at
  // all pairs of these but the three in the corners of the finder patterns.
  static std::span<const int> AlignmentCentres(int version);

  // By value, in alphanumeric mode.
  static constexpr TextView kAlphanumeric = u"0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ $%*+-./:";
  // -1 for a character that alphanumeric mode does not have.
  static int AlphanumericValue(char16_t character);

  // Where format information bit 0 (the lowest) to 14 stands: around the upper left finder
  // pattern, and a second time split between the other two.
  struct Module {
    int column, row;
  };
  static constexpr Module FormatInfoPosition(int bit) {
    if (bit < 8) return {8, bit < 6 ? bit : bit + 1};
    return {bit == 8 ? 7 : 14 - bit, 8};
  }
  static constexpr Module SecondFormatInfoPosition(int bit, int size) {
    if (bit < 8) return {size - 1 - bit, 8};
    return {8, size - 15 + bit};
  }
};

// Width of the character count; modes are 0 to 3 for numeric, alphanumeric, byte and Kanji.
int QrCharCountBits(int version, int mode);
// The 15 bits of format information as they stand in the symbol.
int QrFormatInfo(int level, int mask);
// The 18 bits of version information, for version 7 and up.
int QrVersionInfo(int version);
// The remainder of value * x^n divided by a generator of degree n, over GF(2).
constexpr int BchRemainder(int value, int generator) {
  int degree = 0;
  while (generator >> (degree + 1) != 0) ++degree;
  value <<= degree;
  for (int bit = 30; bit >= degree; --bit) {
    if (value >> bit & 1) value ^= generator << (bit - degree);
  }
  return value;
}

// Whether data mask 0 to 7 inverts the data module in this place.
constexpr bool QrMaskInverts(int mask, int row, int column) {
  switch (mask) {
    case 0:
      return (row + column) % 2 == 0;
    case 1:
      return row % 2 == 0;
    case 2:
      return column % 3 == 0;
    case 3:
      return (row + column) % 3 == 0;
    case 4:
      return (row / 2 + column / 3) % 2 == 0;
    case 5:
      return row * column % 6 == 0;
    case 6:
      return (row * column % 2 + row * column % 3) % 2 == 0;
    default:
      return ((row + column) % 2 + row * column % 3) % 2 == 0;
  }
}

}  // namespace korvo::symbology
