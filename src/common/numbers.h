#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <string>

#include "common/errors.h"

namespace korvo {

// Drops the fraction; values out of range stick to the nearest limit, NaN becomes 0.
inline int32_t ToInt(double value) {
  if (std::isnan(value)) return 0;
  constexpr double kMin = std::numeric_limits<int32_t>::min();
  constexpr double kMax = std::numeric_limits<int32_t>::max();
  return static_cast<int32_t>(std::clamp(value, kMin, kMax));
}

// An angle folded into 0 to 360; 360 itself stays.
inline double NormalizeDegrees(double angle) {
  if (std::abs(angle) > 360) angle = std::fmod(angle, 360);
  return angle < 0 ? angle + 360 : angle;
}

// Element `index` of any indexable container, for logic that relies on an index out of range
// failing.
template <typename Container, typename Index>
decltype(auto) At(Container&& container, Index index) {
  if (index < Index{0} || static_cast<size_t>(index) >= std::size(container)) {
    throw IndexOutOfRangeException("Index " + std::to_string(index) + " is outside 0 to " +
                                   std::to_string(static_cast<int64_t>(std::size(container)) - 1) +
                                   ".");
  }
  return container[static_cast<size_t>(index)];
}

}  // namespace korvo
