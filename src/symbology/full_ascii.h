#pragma once

#include <optional>
#include <vector>

#include "common/text.h"

// Full ASCII in Code 39 and Code 93: what is not among their 43 characters is written as a shift
// character and a letter.
namespace korvo::symbology {

// "a" becomes "+A", "$" becomes "/D". Throws BarcodeException for a character above U+007F.
Text ExpandFullAscii39(TextView text);

// "a" becomes "(+)A": Code 93 has shift characters of its own, here written as tokens; "$" stands
// for itself. Throws BarcodeException for a character above U+007F.
Text ExpandFullAscii93(TextView text);

// What a shift, one of "$%/+", and the letter behind it stand for; nothing for a pair without
// meaning.
std::optional<char16_t> FromFullAscii(char16_t shift, char16_t letter);

// The same for Code 93, whose shifts are tokens: "(+)A" stands for "a".
namespace Code93FullAsciiTable {
std::optional<char16_t> Lookup(TextView key);
}

// The symbol character values of a Code 93 text, shift tokens among it ("(+)" is 46). Throws
// BarcodeException for anything else that is not one of the 43 characters.
std::vector<int> Code93Values(TextView text);
// The character of a value below 43, the token of a shift.
Text Code93Character(int value);

}  // namespace korvo::symbology
