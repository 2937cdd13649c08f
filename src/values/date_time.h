#pragma once

#include <cstdint>

namespace korvo::values {

// A moment as ticks of 100 ns since the start of the year 1.
struct DateTime {
  int64_t ticks = 0;
  int32_t kind = 0;  // 0 unspecified, 1 UTC, 2 local
  bool operator==(const DateTime&) const = default;
};

}  // namespace korvo::values
