#pragma once

#include <span>

// Micro QR Code, versions M1 to M4 as 1 to 4 (ISO/IEC 18004). Levels are 0 to 2 for L, M and Q; M1
// only detects errors and counts as L.
namespace korvo::symbology {

// How one version and level divides its codewords, which all stand in one block. The last data
// codeword of M1 and M3 has only four bits.
struct MicroQrRecord {
  int version, level;
  int dataBits, ecCodewords;
  // Some check words are kept as proof, so that this is less than half of them.
  int correctableErrors;
};

struct MicroQrTable {
  // By symbol number, as format information has it: 0 for M1 to 7 for M4-Q.
  static std::span<const MicroQrRecord> Records();
  // The 15 bits of format information as they stand in the symbol; masks are 0 to 3.
  static int FormatInfo(int symbolNumber, int mask);
  // The data mask of QR Code that inverts the same modules.
  static constexpr int ToQrMask(int mask) {
    constexpr int kMasks[] = {1, 4, 6, 7};
    return kMasks[mask];
  }

  // Where format information bit 0 (the lowest) to 14 stands.
  struct Module {
    int column, row;
  };
  static constexpr Module FormatInfoPosition(int bit) {
    return bit < 8 ? Module{8, bit + 1} : Module{15 - bit, 8};
  }

  // Modules along one side, without the quiet zone.
  static constexpr int Size(int version) { return 9 + 2 * version; }
  static constexpr int ModeBits(int version) { return version - 1; }
  static constexpr int TerminatorBits(int version) { return 2 * version + 1; }
};

// Width of the character count; modes are 0 to 3 for numeric, alphanumeric, byte and Kanji. -1
// where the version has no such mode.
int MicroQrCharCountBits(int version, int mode);

}  // namespace korvo::symbology
