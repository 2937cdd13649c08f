/*
 * Supplies the fixed parts of the barcode: the character bits that decide each bar, the character
 * for each codeword, and a check over the value of the piece. Both tables are worked out on the
 * first call and kept in function-local statics, so callers share one copy by reference, and
 * simultaneous first calls wait for a single build. The check is calculated anew on each call.
 */
#include "symbology/intelligent_mail.h"

#include <bit>
#include <string_view>

namespace korvo::symbology {
namespace {

// For each bar the letter of a character and the number of its bit (a is 10), the ascender's first.
constexpr std::string_view kBarMap =
    "E3H2A0BaC8JcGbF5D1I9FcA1B8C5JbE4IaG3H6D9B4FbCcI5A2Ja"
    "G7H1E9D6I6A3C7G4J9B1F2HaD8E0A4G2B0IbDcJ8H7C6EaF1G9Bc"
    "I0H3J7F8CaE6A5D4F7I4B9HbJ6G0E8A6D2C1IcF9G1EbH4J5B2D3"
    "C0A7E1B3D5GaJ4I7F6CbHcA8I1E2D0FaA9J3C4G5B7H8E5F0AaC3"
    "J2GcB6DbH9I8AbF4C2B5EcJ1G6I3D7H0H5E7BbAcJ0C9F3G8I2Da";

constexpr int ValueOfBit(char digit) { return digit >= 'a' ? digit - 'a' + 10 : digit - '0'; }

int Mirror(int character) {
  int mirrored = 0;
  for (int bit = 0; bit < 13; ++bit) mirrored = mirrored << 1 | (character >> bit & 1);
  return mirrored;
}

// Characters that are their own mirror image fill the range from its end, the others, each followed
// by its image, from its beginning (USPS-B-3200, appendix E).
void BuildNOf13Table(int setBits, uint16_t* first, uint16_t* last) {
  for (int character = 0; character < 1 << 13; ++character) {
    const int mirrored = Mirror(character);
    // A pair is written when its smaller member comes up, so the larger one is skipped here: 31 is
    // followed at once by its image 7936.
    if (std::popcount(static_cast<unsigned>(character)) != setBits || mirrored < character)
      continue;
    if (mirrored == character) {
      *--last = static_cast<uint16_t>(character);
    } else {
      *first++ = static_cast<uint16_t>(character);
      *first++ = static_cast<uint16_t>(mirrored);
    }
  }
}

}  // namespace

const std::array<IntelligentMailBar, kIntelligentMailBars>& IntelligentMailBarTable() {
  static const auto table = [] {
    std::array<IntelligentMailBar, kIntelligentMailBars> bars{};
    const auto bit = [](size_t at) {
      return IntelligentMailBar::Bit{static_cast<uint8_t>(kBarMap[at] - 'A'),
                                     static_cast<uint8_t>(ValueOfBit(kBarMap[at + 1]))};
    };
    // Four characters a bar: the map begins with E3H2, so bar 0 rises with bit 3 of character 4
    // and descends with bit 2 of character 7.
    for (size_t i = 0; i < bars.size(); ++i) bars[i] = {bit(4 * i), bit(4 * i + 2)};
    return bars;
  }();
  return table;
}

const std::array<uint16_t, kIntelligentMailCodewords>& IntelligentMailCharacterTable() {
  static const auto table = [] {
    // There are 1287 ways to set 5 of 13 bits and 78 to set 2, which together fill the 1365
    // entries exactly.
    constexpr int kWithFiveBits = 1287;
    std::array<uint16_t, kIntelligentMailCodewords> characters{};
    uint16_t* const fiveOf13Table = characters.data();
    uint16_t* const twoOf13Table = fiveOf13Table + kWithFiveBits;
    BuildNOf13Table(5, fiveOf13Table, twoOf13Table);
    BuildNOf13Table(2, twoOf13Table, fiveOf13Table + characters.size());
    return characters;
  }();
  return table;
}

int IntelligentMailFrameCheck(IntelligentMailValue value) {
  int check = 0x7FF;
  for (int bit = 101; bit >= 0; --bit) {
    const bool differs = (check >> 10 & 1) != static_cast<int>(value >> bit & 1);
    // Bit 11 of 0xF35 and the bit shifted out of the register both fall to the mask.
    check = (check << 1 ^ (differs ? 0xF35 : 0)) & 0x7FF;
  }
  return check;
}

}  // namespace korvo::symbology
