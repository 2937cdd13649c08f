/*
 * Turns numbers into text and back in the number format of the calling thread's culture. Parsing
 * takes signs, digits and separators off the front of a view and gathers a plain ASCII spelling,
 * which FromAscii converts in one go. Writing goes the other way: std::to_chars gives the shortest
 * digits and an exponent, which Fixed or Scientific dress with the culture's signs and separator.
 * IsNumber only scans and converts nothing, so its rules differ from ParseDouble's: it wants three
 * digits behind a group separator and knows neither infinity nor NaN.
 */
#include "values/number_text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <string>

#include "values/characters.h"

namespace korvo::values {
namespace {

// An empty prefix counts as absent. Otherwise a culture without a group separator would keep the
// loop in ParseDouble going forever.
bool Take(TextView& text, const Text& prefix) {
  if (prefix.empty() || !text.starts_with(prefix)) return false;
  text.remove_prefix(prefix.size());
  return true;
}

// Moves the digits at the front of `text` behind `ascii`.
bool TakeDigits(TextView& text, std::string& ascii) {
  const size_t before = ascii.size();
  for (; !text.empty() && IsDigit(text[0]); text.remove_prefix(1))
    ascii += static_cast<char>(text[0]);
  return ascii.size() > before;
}

// Some cultures write a minus sign that no keyboard has, so a hyphen serves everywhere.
void TakeSign(TextView& text, std::string& ascii, const NumberFormat& format) {
  if (Take(text, format.negativeSign) || Take(text, u"-")) {
    ascii += '-';
  } else {
    // A plus sign is dropped, because std::from_chars accepts a minus but no plus.
    Take(text, format.positiveSign);
  }
}

template <typename Number>
std::optional<Number> FromAscii(const std::string& ascii) {
  Number number{};
  const char* end = ascii.data() + ascii.size();
  const auto [stop, failure] = std::from_chars(ascii.data(), end, number);
  if (failure != std::errc() || stop != end) return std::nullopt;
  return number;
}

template <typename Number>
std::optional<Number> ParseWhole(TextView text) {
  text = Trim(text);
  std::string ascii;
  TakeSign(text, ascii, *CurrentNumberFormat());
  if (!TakeDigits(text, ascii) || !text.empty()) return std::nullopt;
  return FromAscii<Number>(ascii);
}

Text Ascii(std::string_view text) { return Text(text.begin(), text.end()); }

// `digits` stand for 0.digits times ten to the power `exponent`.
Text Fixed(const std::string& digits, int exponent, const NumberFormat& format) {
  const int count = static_cast<int>(digits.size());
  // With the digits "15", exponent -1 gives 0.015, exponent 1 gives 1.5 and exponent 4 gives 1500.
  if (exponent <= 0) return u"0" + format.decimalSeparator + Text(-exponent, u'0') + Ascii(digits);
  if (exponent >= count) return Ascii(digits) + Text(exponent - count, u'0');
  return Ascii(digits.substr(0, exponent)) + format.decimalSeparator +
         Ascii(digits.substr(exponent));
}

Text Scientific(const std::string& digits, int exponent, const NumberFormat& format) {
  Text text = Ascii(digits.substr(0, 1));
  if (digits.size() > 1) text += format.decimalSeparator + Ascii(digits.substr(1));
  // The point stands behind the first digit here rather than before it, so the exponent shrinks by
  // one. It gets at least two digits, as in 1E-05.
  const std::string magnitude = std::to_string(std::abs(exponent - 1));
  text += u'E' + (exponent < 1 ? format.negativeSign : format.positiveSign);
  if (magnitude.size() < 2) text += u'0';
  return text + Ascii(magnitude);
}

template <typename Number>
Text ShortestText(Number number, int fixedDigits) {
  // The shared pointer stays in a local variable so that the format outlives the reference to it.
  const auto current = CurrentNumberFormat();
  const NumberFormat& format = *current;
  if (std::isnan(number)) return format.notANumber;
  // std::signbit also sees the sign of negative zero, which is written as -0.
  const Text sign = std::signbit(number) ? format.negativeSign : Text();
  if (std::isinf(number)) return sign + format.infinity;
  if (number == 0) return sign + u"0";

  // "d.ddde+xx": the shortest digits that read back, and their exponent.
  char buffer[32];
  const auto end =
      std::to_chars(buffer, std::end(buffer), std::abs(number), std::chars_format::scientific).ptr;
  const std::string shortest(buffer, end);
  const size_t mark = shortest.find('e');
  std::string digits = shortest.substr(0, mark);
  std::erase(digits, '.');
  // Scientific notation has one digit before the point, while Fixed counts from 0.digits, hence
  // the added one: 1.5e+00 becomes "15" with exponent 1.
  const int exponent = std::stoi(shortest.substr(mark + 1)) + 1;
  // A double of 1e15 has exponent 16 and a single digit, so it becomes 1E+15; 1234567890123456
  // also has exponent 16 but needs sixteen digits and is written in full. At the small end, 0.0001
  // has exponent -3 and just stays fixed.
  const bool isFixed = exponent >= -3 && exponent <= std::max<int>(digits.size(), fixedDigits);
  return sign + (isFixed ? Fixed(digits, exponent, format) : Scientific(digits, exponent, format));
}

}  // namespace

Text ToText(int32_t number) { return ToText(int64_t{number}); }

Text ToText(int64_t number) {
  const std::string digits = std::to_string(number);
  if (number >= 0) return Ascii(digits);
  // Cutting the hyphen off the digits avoids negating the number, which would overflow for the
  // smallest int64_t.
  return CurrentNumberFormat()->negativeSign + Ascii(std::string_view(digits).substr(1));
}

// From this many digits before the point on, a number is written with an exponent.
Text ToText(float number) { return ShortestText(number, 9); }
Text ToText(double number) { return ShortestText(number, 15); }

std::optional<int32_t> ParseInt(TextView text) { return ParseWhole<int32_t>(text); }
std::optional<int64_t> ParseLong(TextView text) { return ParseWhole<int64_t>(text); }

std::optional<double> ParseDouble(TextView text) {
  const auto current = CurrentNumberFormat();
  const NumberFormat& format = *current;
  text = Trim(text);
  std::string ascii;
  TakeSign(text, ascii, format);
  if (text == format.infinity) return ascii.empty() ? HUGE_VAL : -HUGE_VAL;
  if (text == format.notANumber) return std::nan("");
  // Group separators may stand anywhere behind the first digits, whatever the size of the groups:
  // "1,2,3" reads as 123.
  bool hasDigits = TakeDigits(text, ascii);
  while (hasDigits && Take(text, format.groupSeparator)) TakeDigits(text, ascii);
  if (Take(text, format.decimalSeparator)) {
    if (!hasDigits) ascii += '0';
    ascii += '.';
    hasDigits |= TakeDigits(text, ascii);
  }
  if (!hasDigits) return std::nullopt;
  if (Take(text, u"e") || Take(text, u"E")) {
    ascii += 'e';
    TakeSign(text, ascii, format);
    if (!TakeDigits(text, ascii)) return std::nullopt;
  }
  if (!text.empty()) return std::nullopt;
  return FromAscii<double>(ascii);
}

bool IsNumber(TextView text) {
  text = Trim(text);
  const auto current = CurrentNumberFormat();
  const NumberFormat& format = *current;
  const char16_t decimal = format.decimalSeparator[0], group = format.groupSeparator[0];
  const auto isDigitAt = [&](size_t i) { return i < text.size() && u_isdigit(text[i]); };

  bool hasDigit = false, hasDecimal = false, hasExponent = false;
  for (size_t i = 0; i < text.size(); ++i) {
    const char16_t c = text[i];
    if (IsDigit(c)) {
      hasDigit = true;
    } else if (c == decimal || c == u'.') {
      if (hasDecimal || text.size() == 1) return false;
      hasDecimal = true;
    } else if (c == u'+' || c == u'-') {
      if (i != 0 || text.size() == 1) return false;
    } else if (c == u'E' || c == u'e') {
      const bool hasSign = i + 1 < text.size() && (text[i + 1] == u'+' || text[i + 1] == u'-');
      if (i == 0 || hasExponent || !isDigitAt(hasSign ? i + 2 : i + 1)) return false;
      hasExponent = true;
      // Steps over the sign or first digit of the exponent, which was just checked. A sign that
      // the loop itself meets is refused beyond the first place.
      ++i;
    } else {
      if (hasDecimal || c != group) return false;
      if (!isDigitAt(i + 1) || !isDigitAt(i + 2) || !isDigitAt(i + 3)) return false;
      i += 3;
    }
  }
  return hasDigit;
}

}  // namespace korvo::values
