#pragma once

#include "common/text.h"

// Aztec Code (ISO/IEC 24778). Compact symbols have 1 to 4 layers of data around their core, full
// ones 1 to 32.
namespace korvo::symbology {

inline constexpr int kMaxCompactLayers = 4, kMaxFullLayers = 32;

// Bits of a codeword; that of the mode message for 0 layers.
constexpr int AztecWordSize(int layers) {
  return layers == 0 ? 4 : layers <= 2 ? 6 : layers <= 8 ? 8 : layers <= 22 ? 10 : 12;
}

// Codewords take them up from the end; what is too little for one more stays light at the start.
constexpr int AztecDataBits(bool compact, int layers) {
  return layers * ((compact ? 88 : 112) + 16 * layers);
}

// The mode message tells the layers and the data codewords, both less one. Words of 4 bits for
// error correction fill it up.
struct AztecModeMessage {
  int layerBits, codewordBits, totalBits;

  static constexpr AztecModeMessage Of(bool compact) {
    return compact ? AztecModeMessage{2, 6, 28} : AztecModeMessage{5, 11, 40};
  }
  constexpr int MaxDataCodewords() const { return 1 << codewordBits; }
};

enum class AztecMode { Upper, Lower, Digit, Mixed, Punct };
inline constexpr int kAztecModes = 5;

// The width of a code that is written in this mode.
constexpr int AztecCodeBits(AztecMode mode) { return mode == AztecMode::Digit ? 4 : 5; }

// Codes that change the mode for good. In an order in which one pass finds the shortest way from
// every mode to every other.
struct AztecLatch {
  AztecMode from, to;
  int code;
};
inline constexpr AztecLatch kAztecLatches[] = {
    {AztecMode::Punct, AztecMode::Upper, 31}, {AztecMode::Mixed, AztecMode::Upper, 29},
    {AztecMode::Lower, AztecMode::Digit, 30}, {AztecMode::Digit, AztecMode::Upper, 14},
    {AztecMode::Upper, AztecMode::Digit, 30}, {AztecMode::Upper, AztecMode::Lower, 28},
    {AztecMode::Upper, AztecMode::Mixed, 29}, {AztecMode::Mixed, AztecMode::Lower, 28},
    {AztecMode::Lower, AztecMode::Mixed, 29}, {AztecMode::Mixed, AztecMode::Punct, 30},
};

// For a single character of another mode; -1 where there is none.
constexpr int AztecShiftCode(AztecMode from, AztecMode to) {
  if (to == AztecMode::Punct && from != to) return 0;
  if (to != AztecMode::Upper) return -1;
  return from == AztecMode::Lower ? 28 : from == AztecMode::Digit ? 15 : -1;
}

// Bytes follow: their number in 5 bits, or 0 and what there are more than 31 in 11. Upper, Lower
// and Mixed have it.
inline constexpr int kAztecBinaryShift = 31;

// The characters of each mode in the places of their codes. U+0000 fills the others: they lead to
// other modes, or are the pairs below.
inline constexpr TextView kAztecCharacters[kAztecModes] = {
    {u"\0 ABCDEFGHIJKLMNOPQRSTUVWXYZ", 28},
    {u"\0 abcdefghijklmnopqrstuvwxyz", 28},
    {u"\0 0123456789,.", 14},
    {u"\0 \001\002\003\004\005\006\a\b\t\n\v\f\r\033\034\035\036\037@\\^_`|~\177", 28},
    {u"\0\r\0\0\0\0!\"#$%&'()*+,-./:;<=>?[]{}", 31},
};

// Two characters with one code in Punct: 2 for the first of these, up to 5.
inline constexpr TextView kAztecPairs[] = {u"\r\n", u". ", u", ", u": "};
inline constexpr int kFirstAztecPairCode = 2;

}  // namespace korvo::symbology
