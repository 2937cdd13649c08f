/*
 * Reads a double from text with std::from_chars, which ignores the locale, and reports failure as
 * NaN, which the zero-defaulting variant then replaces.
 */
#include "extras/invariant_number.h"

#include <charconv>
#include <cmath>
#include <limits>
#include <string>

namespace korvo {

double InvariantNumber::TryParseDouble(TextView text) {
  constexpr double kNone = std::numeric_limits<double>::quiet_NaN();
  const auto isBlank = [](char16_t c) { return c == ' ' || (c >= 9 && c <= 13); };
  while (!text.empty() && isBlank(text.front())) text.remove_prefix(1);
  while (!text.empty() && isBlank(text.back())) text.remove_suffix(1);
  // from_chars takes no leading plus, so one is dropped: "+5" reads as 5, while "+-5" keeps its
  // plus and fails.
  if (text.size() > 1 && text.front() == '+' && text[1] != '-') text.remove_prefix(1);

  std::string digits;
  for (const char16_t c : text) {
    const bool isKnown =
        (c >= '0' && c <= '9') || c == '.' || c == '-' || c == '+' || c == 'e' || c == 'E';
    // Without this check from_chars would accept words such as "inf" and "nan".
    if (!isKnown) return kNone;
    digits.push_back(static_cast<char>(c));
  }
  double value = 0;
  const char* end = digits.data() + digits.size();
  const auto [stop, error] = std::from_chars(digits.data(), end, value);
  // Leftover characters, as in "1.2.3", and values out of range both fail.
  return error == std::errc() && stop == end ? value : kNone;
}

double InvariantNumber::ParseDoubleOrZero(TextView text) {
  const double value = TryParseDouble(text);
  return std::isnan(value) ? 0 : value;
}

Text InvariantNumber::FormatInt(int64_t value) { return FromUtf8(std::to_string(value)); }

}  // namespace korvo
