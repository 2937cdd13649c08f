#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "common/text.h"
#include "symbology/types.h"

// From texts to the data codewords of PDF417 (ISO/IEC 15438, clause 5.4). Every character stands
// for a byte. A symbol is in one compaction mode from its first codeword to its last.
namespace korvo::generator {

using Pdf417Codewords = std::vector<uint16_t>;

struct Pdf417DataEncoder {
  // Digits go with text and numeric mode, which then are the same; what neither can hold becomes
  // bytes, and so does everything in the other modes.
  static Pdf417Codewords Encode(TextView text, Pdf417DataMode asked);
};

// 44 digits in 15 codewords.
struct Pdf417NumericCompactor {
  static Pdf417Codewords Encode(TextView digits);
  // Without the codeword that leads to the mode.
  static Pdf417Codewords EncodeDigits(TextView digits);
};

// 6 bytes in 5 codewords.
struct Pdf417ByteCompactor {
  static Pdf417Codewords Encode(TextView bytes);
};

// Two characters in a codeword, as long as they are of one sub-mode.
struct Pdf417TextCompactor {
  // A set of sub-modes.
  enum SubModes { kAlpha = 1, kLower = 2, kMixed = 4, kPunctuation = 8 };
  // Characters that all stand in these sub-modes.
  struct Segment {
    TextView text;
    int subModes;
  };
  // How a segment is reached, and the sub-mode it is then written in.
  struct Transition {
    SubModes subMode;
    bool isShift;  // for one character only
    int code;
  };

  // None for characters that text mode does not have, and for some orders of punctuation.
  static std::optional<Pdf417Codewords> Encode(TextView text);

  static int SubModesOf(char16_t character);
  static std::vector<Segment> DivideIntoSegments(TextView text);
  static std::optional<Transition> ChooseTransition(SubModes from, const Segment& segment);
  static int ValueOf(SubModes subMode, char16_t character);
};

}  // namespace korvo::generator
