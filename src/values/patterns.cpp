/*
 * Cuts a pattern for dates or time spans into pieces and writes number fields for them.
 * ReadPattern joins neighbouring literals into one piece and counts repeated letters, and
 * AppendFraction turns a piece for fractions of a second into digits. Malformed patterns end in a
 * FormatException.
 */
#include "values/patterns.h"

#include "common/errors.h"
#include "values/characters.h"

namespace korvo::values {
namespace {

constexpr size_t kFractionDigits = 7;

// Moves `i` to the closing quote.
Text TakeQuoted(TextView pattern, size_t& i) {
  const char16_t quote = pattern[i++];
  Text literal;
  for (; i < pattern.size() && pattern[i] != quote; ++i) {
    // A backslash keeps the next character, even a quote, from ending the literal. As the last
    // character of the pattern it leaves no closing quote, which fails below.
    if (pattern[i] == u'\\' && ++i == pattern.size()) break;
    literal += pattern[i];
  }
  if (i >= pattern.size()) FailInvalidFormat();
  return literal;
}

}  // namespace

void FailInvalidFormat() { throw FormatException("Format_InvalidString"); }

std::vector<PatternPiece> ReadPattern(TextView pattern, TextView letters, OtherLetters others) {
  std::vector<PatternPiece> pieces;
  const auto addLiteral = [&](const Text& text) {
    if (pieces.empty() || pieces.back().letter) pieces.push_back({});
    pieces.back().literal += text;
  };
  for (size_t i = 0; i < pattern.size(); ++i) {
    const bool isSingle = pattern[i] == u'%';
    if (isSingle && ++i == pattern.size()) FailInvalidFormat();
    const char16_t c = pattern[i];
    if (letters.find(c) != TextView::npos) {
      const size_t start = i;
      while (!isSingle && i + 1 < pattern.size() && pattern[i + 1] == c) ++i;
      pieces.push_back({c, i + 1 - start, {}});
    } else if (c == u'\'' || c == u'"') {
      addLiteral(TakeQuoted(pattern, i));
    } else if (c == u'\\') {
      if (++i == pattern.size()) FailInvalidFormat();
      addLiteral({pattern[i]});
    } else {
      // A percent sign gets here only behind another one, so "%%" is refused.
      if (c == u'%' || (others == OtherLetters::kRefused && IsLetter(c))) FailInvalidFormat();
      addLiteral({c});
    }
  }
  return pieces;
}

Text Digits(uint64_t number, size_t width) {
  const std::string digits = std::to_string(number);
  // The widths are compared first, since the unsigned difference would wrap.
  Text text(width > digits.size() ? width - digits.size() : 0, u'0');
  return text.append(digits.begin(), digits.end());
}

void AppendFraction(Text& text, int64_t ticks, const PatternPiece& piece) {
  if (piece.count > kFractionDigits) FailInvalidFormat();
  // Expects ticks from 0 to 9,999,999: 500,000 gives "0500000", of which "fff" keeps 050 and "FFF"
  // 05.
  Text digits = Digits(ticks, kFractionDigits).substr(0, piece.count);
  if (piece.letter == u'F') {
    digits.resize(digits.find_last_not_of(u'0') + 1);
    if (digits.empty() && text.ends_with(u'.')) text.pop_back();
  }
  text += digits;
}

}  // namespace korvo::values
