#pragma once

#include <cstdint>

#include "common/text.h"

namespace korvo {

// Numbers written the same way in every culture: a point before the fraction, no grouping.
struct InvariantNumber {
  // Blanks around the number and an exponent are allowed. NaN for anything else.
  static double TryParseDouble(TextView text);
  static double ParseDoubleOrZero(TextView text);
  static Text FormatInt(int64_t value);
};

}  // namespace korvo
