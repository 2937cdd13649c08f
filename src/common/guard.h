/*
 * Checks integer arguments and throws with a message that is put together only on failure. The
 * parameter name must not be null, since a std::string is made from it.
 */
#pragma once

#include <cstdint>
#include <string>

#include "common/errors.h"

namespace korvo {

// Tests of arguments that throw ArgumentOutOfRangeException with the parameter, value and limits.
struct Guard {
  // Both limits are themselves allowed.
  static void InRange(int64_t value, int64_t low, int64_t high, const char* parameter) {
    if (value >= low && value <= high) return;
    throw ArgumentOutOfRangeException(std::string(parameter) + " is " + std::to_string(value) +
                                      ", outside " + std::to_string(low) + " to " +
                                      std::to_string(high) + ".");
  }

  static void NonNegative(int64_t value, const char* parameter) {
    if (value >= 0) return;
    throw ArgumentOutOfRangeException(std::string(parameter) + " is " + std::to_string(value) +
                                      ", below 0.");
  }
};

}  // namespace korvo
