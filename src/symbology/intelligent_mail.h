#pragma once

#include <array>
#include <cstdint>

// The USPS Intelligent Mail barcode (USPS-B-3200): 65 four-state bars that carry ten characters of
// 13 bits, for writers and readers.
namespace korvo::symbology {

inline constexpr int kIntelligentMailBars = 65;
inline constexpr int kIntelligentMailCharacters = 10;
inline constexpr int kIntelligentMailCodewords = 1365;

// The value of the mail piece: 102 bits.
using IntelligentMailValue = unsigned __int128;

// The bits that decide a bar: whether it rises and whether it descends.
struct IntelligentMailBar {
  struct Bit {
    uint8_t character, bit;
  };
  Bit ascender, descender;
};
const std::array<IntelligentMailBar, kIntelligentMailBars>& IntelligentMailBarTable();

// The characters of the codewords 0 to 1364: first all with five bits set, then those with two.
const std::array<uint16_t, kIntelligentMailCodewords>& IntelligentMailCharacterTable();

// Eleven bits.
int IntelligentMailFrameCheck(IntelligentMailValue value);

}  // namespace korvo::symbology
