#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "common/text.h"
#include "generator/matrix/aztec_high_level_encoder.h"

namespace korvo::generator {

// The size of an Aztec symbol and the data codewords that fill it.
struct AztecSymbol {
  bool compact = false;
  int layers = 0;
  std::vector<uint16_t> dataWords;  // without those for error correction
};

// The steps from a text to an Aztec symbol (ISO/IEC 24778). Every character stands for a byte.
struct AztecSymbolEncoder {
  // The symbol as rows of '1' (dark) and '0', each ended by a line feed. `layers` is 0 for the
  // smallest symbol that leaves `errorCorrection` percent, negative for a compact symbol of as many
  // layers and positive for a full one. Throws InvalidCodeException for a text that does not fit.
  static std::string Encode(TextView text, int errorCorrection, int layers);

  static AztecSymbol ChooseSymbol(const AztecBitArray& bits, int errorCorrection);
  static AztecSymbol MakeSymbol(const AztecBitArray& bits, int errorCorrection, int layers);

  // Divides the bits into words of which none is all dark or all light: a bit is put in where the
  // others are alike.
  static std::vector<uint16_t> StuffBits(const AztecBitArray& bits, int wordSize);

  // The words with error correction up to `totalBits`, as they stand in the symbol.
  static AztecBitArray GenerateCheckWords(const std::vector<uint16_t>& words, int totalBits,
                                          int wordSize);
  static AztecBitArray BuildModeMessage(const AztecSymbol& symbol);
};

}  // namespace korvo::generator
