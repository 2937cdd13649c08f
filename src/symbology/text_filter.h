#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "common/text.h"

// How the symbologies look at characters and clean a caller's data.
namespace korvo::symbology {

inline constexpr TextView kDigits = u"0123456789";

constexpr bool IsDigit(char16_t c) { return c >= u'0' && c <= u'9'; }
constexpr bool IsLetter(char16_t c) { return (c >= u'A' && c <= u'Z') || (c >= u'a' && c <= u'z'); }
constexpr char16_t ToCapital(char16_t c) { return c >= u'a' && c <= u'z' ? c - 32 : c; }

// False for an empty text.
bool IsAllDigits(TextView text);
// Digits, capitals and the signs " $%*+-./:", which `strict` leaves out. An empty text passes.
bool IsCode39Text(TextView text, bool strict);
// Nothing but white space, or nothing at all.
bool IsBlank(TextView text);

// Whether a character only tells how others are shown: soft hyphens, byte order marks, writing
// directions.
bool IsInvisible(char16_t c);

// Whether a character is white space, punctuation or a control code: no letter, digit or symbol
// that anybody would miss in a number.
bool IsSign(char16_t c);

// The characters of `text` that occur in `allowed`, in order.
Text KeepChars(TextView text, TextView allowed);
inline Text DigitsOnly(TextView text) { return KeepChars(text, kDigits); }

// The lowest `width` bits of `value`, highest first, as '0' and '1'.
std::string ToBinaryChars(int64_t value, int width);

}  // namespace korvo::symbology
