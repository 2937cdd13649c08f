#pragma once

#include <cstdint>
#include <vector>

#include "common/text.h"

namespace korvo::values {

// Patterns tell how dates and time spans are written: letters stand for fields, all else for
// itself. Quotes and a backslash take the meaning from letters; "%" stands before a single one.
struct PatternPiece {
  char16_t letter = 0;  // 0: a literal
  size_t count = 0;     // how often the letter stands there
  Text literal;
};

// What stands for something is given in `letters`; other letters are refused or stand for
// themselves. Fails for a quote that does not end.
enum class OtherLetters { kRefused, kLiteral };
std::vector<PatternPiece> ReadPattern(TextView pattern, TextView letters, OtherLetters others);

[[noreturn]] void FailInvalidFormat();

// With zeros in front, up to `width` digits.
Text Digits(uint64_t number, size_t width);

// The field of a second's fraction in ticks: "f" writes that many digits, "F" drops zeros at the
// end, and the point before them where nothing is left.
void AppendFraction(Text& text, int64_t ticks, const PatternPiece& piece);

}  // namespace korvo::values
