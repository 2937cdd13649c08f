#pragma once

#include <cstdint>
#include <string_view>

#include "common/text.h"

// The height-modulated codes of the posts, for writers and readers.
namespace korvo::symbology {

// POSTNET: five bars a digit, 1 is a tall one. PLANET has tall and short exchanged. One tall bar
// stands at each end.
inline constexpr uint8_t kPostnetDigits[] = {
    0b11000, 0b00011, 0b00101, 0b00110, 0b01001, 0b01010, 0b01100, 0b10001, 0b10010, 0b10100,
};

// Royal Mail 4-state: the alphabet fills six rows of six. In each character's four bars, the bits
// of its row rise and those of its column descend. An ascender starts the code, a full bar ends it.
inline constexpr TextView kRm4sccGroupCharacters = u"0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ";
inline constexpr uint8_t kRm4sccGroupPatterns[] = {0b0011, 0b0101, 0b0110, 0b1001, 0b1010, 0b1100};

// Australia Post: bars by number, 0 full, 1 ascender, 2 descender, 3 tracker.
inline constexpr std::string_view kAustraliaPostGuard = "13";  // at both ends
inline constexpr char kAustraliaPostFiller = '3';
inline constexpr std::string_view kAustraliaPostNumericPatterns[] = {
    "00", "01", "02", "10", "11", "12", "20", "21", "22", "30",
};
inline constexpr TextView kAustraliaPostAlphabet =
    u"ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789 #abcdefghijklmnopqrstuvwxyz";
inline constexpr std::string_view kAustraliaPostCharacterPatterns[] = {
    "000", "001", "002", "010", "011", "012", "020", "021", "022", "100", "101", "102", "110",
    "111", "112", "120", "121", "122", "200", "201", "202", "210", "211", "212", "220", "221",
    "222", "300", "301", "302", "310", "311", "312", "320", "321", "322", "003", "013", "023",
    "030", "031", "032", "033", "103", "113", "123", "130", "131", "132", "133", "203", "213",
    "223", "230", "231", "232", "233", "303", "313", "323", "330", "331", "332", "333",
};

}  // namespace korvo::symbology
