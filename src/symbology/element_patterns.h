#pragma once

#include <cstdint>
#include <string_view>

#include "common/text.h"

// The bars and spaces of all linear symbologies, for writers and readers.
namespace korvo::symbology {

// Element widths in modules, one hexadecimal digit each, bar first unless a table says otherwise:
// 0x212222 is a bar of 2, a space of 1, a bar of 2 and so on.
using Widths = uint64_t;

constexpr int ElementCount(Widths widths) {
  int count = 0;
  for (; widths != 0; widths >>= 4) ++count;
  return count;
}
constexpr int ModuleCount(Widths widths) {
  int count = 0;
  for (; widths != 0; widths >>= 4) count += static_cast<int>(widths & 15);
  return count;
}
// The width of element `index`, counted from the first.
constexpr int ElementWidth(Widths widths, int index) {
  return static_cast<int>(widths >> 4 * (ElementCount(widths) - 1 - index) & 15);
}
// Bars and spaces in turn; there are equally many.
constexpr Widths Interleaved(Widths bars, Widths spaces) {
  Widths widths = 0;
  for (int i = 0; i < ElementCount(bars); ++i) {
    widths = widths << 8 | ElementWidth(bars, i) << 4 | ElementWidth(spaces, i);
  }
  return widths;
}
// A narrow space behind each bar.
constexpr Widths WithNarrowSpaces(Widths bars) {
  return Interleaved(bars, Widths{0x1111'1111} & ((Widths{1} << 4 * ElementCount(bars)) - 1));
}
constexpr Widths Reversed(Widths widths) {
  Widths reversed = 0;
  for (; widths != 0; widths >>= 4) reversed = reversed << 4 | (widths & 15);
  return reversed;
}

// ISO/IEC 15417. By codeword value; the last is the stop character.
inline constexpr Widths kCode128[] = {
    0x212222, 0x222122, 0x222221, 0x121223, 0x121322, 0x131222, 0x122213, 0x122312,  0x132212,
    0x221213, 0x221312, 0x231212, 0x112232, 0x122132, 0x122231, 0x113222, 0x123122,  0x123221,
    0x223211, 0x221132, 0x221231, 0x213212, 0x223112, 0x312131, 0x311222, 0x321122,  0x321221,
    0x312212, 0x322112, 0x322211, 0x212123, 0x212321, 0x232121, 0x111323, 0x131123,  0x131321,
    0x112313, 0x132113, 0x132311, 0x211313, 0x231113, 0x231311, 0x112133, 0x112331,  0x132131,
    0x113123, 0x113321, 0x133121, 0x313121, 0x211331, 0x231131, 0x213113, 0x213311,  0x213131,
    0x311123, 0x311321, 0x331121, 0x312113, 0x312311, 0x332111, 0x314111, 0x221411,  0x431111,
    0x111224, 0x111422, 0x121124, 0x121421, 0x141122, 0x141221, 0x112214, 0x112412,  0x122114,
    0x122411, 0x142112, 0x142211, 0x241211, 0x221114, 0x413111, 0x241112, 0x134111,  0x111242,
    0x121142, 0x121241, 0x114212, 0x124112, 0x124211, 0x411212, 0x421112, 0x421211,  0x212141,
    0x214121, 0x412121, 0x111143, 0x111341, 0x131141, 0x114113, 0x114311, 0x411113,  0x411311,
    0x113141, 0x114131, 0x311141, 0x411131, 0x211412, 0x211214, 0x211232, 0x2331112,
};

// EN 12323. The characters are those of Code 128 up to 105 and one more; they begin with a
// space. Rows begin with one of eight guards and a bar that separates it, and end with another one,
// space first. The guards tell the row's number, from 0 to 15.
inline constexpr Widths kCode16KLast = 0x211133;
inline constexpr Widths kCode16KGuards[] = {
    0x3211, 0x2221, 0x2122, 0x1411, 0x1132, 0x1231, 0x1114, 0x3112,
};
constexpr int Code16KStartGuard(int row) { return row % 8; }
constexpr int Code16KStopGuard(int row) { return row < 8 ? row : (row + 4) % 8; }

// ISO/IEC 16388. In the order of the check values; 3 is wide, a narrow space parts two characters.
inline constexpr TextView kCode39Alphabet = u"0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ-. $/+%";
inline constexpr Widths kCode39[] = {
    0x111331311, 0x311311113, 0x113311113, 0x313311111, 0x111331113, 0x311331111, 0x113331111,
    0x111311313, 0x311311311, 0x113311311, 0x311113113, 0x113113113, 0x313113111, 0x111133113,
    0x311133111, 0x113133111, 0x111113313, 0x311113311, 0x113113311, 0x111133311, 0x311111133,
    0x113111133, 0x313111131, 0x111131133, 0x311131131, 0x113131131, 0x111111333, 0x311111331,
    0x113111331, 0x111131331, 0x331111113, 0x133111113, 0x333111111, 0x131131113, 0x331131111,
    0x133131111, 0x131111313, 0x331111311, 0x133111311, 0x131313111, 0x131311131, 0x131113131,
    0x111313131,
};
inline constexpr Widths kCode39Guard = 0x131131311;  // the asterisk at both ends

// By value: the Code 39 alphabet, the shifts ($) (%) (/) (+), the guard at both ends. One more bar
// ends the symbol.
inline constexpr Widths kCode93[] = {
    0x131112, 0x111213, 0x111312, 0x111411, 0x121113, 0x121212, 0x121311, 0x111114,
    0x131211, 0x141111, 0x211113, 0x211212, 0x211311, 0x221112, 0x221211, 0x231111,
    0x112113, 0x112212, 0x112311, 0x122112, 0x132111, 0x111123, 0x111222, 0x111321,
    0x121122, 0x131121, 0x212112, 0x212211, 0x211122, 0x211221, 0x221121, 0x222111,
    0x112122, 0x112221, 0x122121, 0x123111, 0x121131, 0x311112, 0x311211, 0x321111,
    0x112131, 0x113121, 0x211131, 0x121221, 0x312111, 0x311121, 0x122211, 0x111141,
};
inline constexpr int kCode93Guard = 47;

// ISO/IEC 15420. Set A, space first. Set B is A reversed; set C has the widths of A, bar first.
inline constexpr Widths kEanDigits[] = {
    0x3211, 0x2221, 0x2122, 0x1411, 0x1132, 0x1231, 0x1114, 0x1312, 0x1213, 0x3112,
};
inline constexpr Widths kEanGuard = 0x111;
inline constexpr Widths kEanCentreGuard = 0x11111;  // space first
inline constexpr Widths kUpceEndGuard = 0x111111;   // space first
// The sets of the left half's digits tell the first digit of EAN-13.
inline constexpr std::string_view kEan13Parity[] = {"AAAAAA", "AABABB", "AABBAB", "AABBBA",
                                                    "ABAABB", "ABBAAB", "ABBBAA", "ABABAB",
                                                    "ABABBA", "ABBABA"};
// Those of all six digits tell the check digit of UPC-E, here with number system 0; in number
// system 1 the sets are exchanged.
inline constexpr std::string_view kUpceParity[] = {"BBBAAA", "BBABAA", "BBAABA", "BBAAAB",
                                                   "BABBAA", "BAABBA", "BAAABB", "BABABA",
                                                   "BABAAB", "BAABAB"};
// Add-ons: two digits tell their number modulo 4, five digits their weighted sum modulo 10.
inline constexpr std::string_view kSupplement2Parity[] = {"AA", "AB", "BA", "BB"};
inline constexpr std::string_view kSupplement5Parity[] = {
    "BBAAA", "BABAA", "BAABA", "BAAAB", "ABBAA", "AABBA", "AAABB", "ABABA", "ABAAB", "AABAB"};
// The sets that these two or five digits are written in.
constexpr std::string_view SupplementParity(TextView digits) {
  const auto digit = [&](size_t i) { return digits[i] - u'0'; };
  if (digits.size() == 2) return kSupplement2Parity[(10 * digit(0) + digit(1)) % 4];
  return kSupplement5Parity[(3 * (digit(0) + digit(2) + digit(4)) + 9 * (digit(1) + digit(3))) %
                            10];
}
inline constexpr Widths kSupplementStart = 0x112;
inline constexpr Widths kSupplementDelineator = 0x11;  // space first

// 2 of 5: five elements a digit, 3 is wide. Interleaved: bars and spaces in turn, the digits in
// pairs. Standard and IATA: bars only, narrow spaces between them. Matrix: bars and spaces, a
// narrow space between digits.
inline constexpr Widths kTwoOfFive[] = {
    0x11331, 0x31113, 0x13113, 0x33111, 0x11313, 0x31311, 0x13311, 0x11133, 0x31131, 0x13131,
};
inline constexpr Widths kInterleavedStart = 0x1111;
inline constexpr Widths kInterleavedStop = 0x311;
inline constexpr Widths kStandard2of5Start = 0x331;  // bars only
inline constexpr Widths kStandard2of5Stop = 0x313;   // bars only
inline constexpr Widths kIata2of5Start = 0x11;       // bars only
inline constexpr Widths kIata2of5Stop = 0x31;        // bars only
inline constexpr Widths kMatrix2of5Guard = 0x41111;  // at both ends

// 3 is wide, a narrow space parts two characters. The letters start and stop a symbol.
inline constexpr TextView kCodabarAlphabet = u"0123456789-$:/.+ABCD";
inline constexpr Widths kCodabar[] = {
    0x1111133, 0x1111331, 0x1113113, 0x3311111, 0x1131131, 0x3111131, 0x1311113,
    0x1311311, 0x1331111, 0x3113111, 0x1113311, 0x1133111, 0x3111313, 0x3131113,
    0x3131311, 0x1131313, 0x1133131, 0x1313113, 0x1113133, 0x1113331,
};

// 2 is wide, a narrow space parts two characters. The last is the guard at both ends.
inline constexpr TextView kCode11Alphabet = u"0123456789-";
inline constexpr Widths kCode11[] = {
    0x11112, 0x21112, 0x12112, 0x22111, 0x11212, 0x21211,
    0x12211, 0x11122, 0x21121, 0x21111, 0x11211, 0x11221,
};
inline constexpr Widths kCode11Guard = kCode11[11];

// MSI writes a digit as four bits, the highest first.
inline constexpr Widths kMsiBits[] = {0x12, 0x21};
inline constexpr Widths kMsiStart = 0x21;
inline constexpr Widths kMsiStop = 0x121;

}  // namespace korvo::symbology
