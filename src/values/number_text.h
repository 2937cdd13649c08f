#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "common/text.h"

namespace korvo::values {

// How a culture writes numbers.
struct NumberFormat {
  bool isReadOnly = false;
  Text negativeSign = u"-";
  Text positiveSign = u"+";
  Text decimalSeparator = u".";
  Text groupSeparator = u",";
  Text notANumber = u"NaN";
  Text infinity = u"Infinity";
};

// That of the calling thread's culture.
std::shared_ptr<const NumberFormat> CurrentNumberFormat();

Text ToText(int32_t number);
Text ToText(int64_t number);
// The fewest digits that read back as the same number: 0.1, 1.5, 1E-05, 100000000, 1E+10.
Text ToText(float number);
Text ToText(double number);

// White space around the number is allowed; anything else that does not belong to it, or a number
// out of range, gives nothing.
std::optional<int32_t> ParseInt(TextView text);
std::optional<int64_t> ParseLong(TextView text);
std::optional<double> ParseDouble(TextView text);

// Whether a text looks like a number: digits with a leading sign, group separators, one decimal
// separator and one exponent.
bool IsNumber(TextView text);

}  // namespace korvo::values
