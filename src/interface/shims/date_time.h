#pragma once

#include <cstdint>

#include "interface/object.h"

namespace korvo::interface {

// A moment as ticks of 100 ns since the start of the year 1.
struct DateTime {
  int64_t ticks = 0;
  int32_t kind = 0;  // 0 unspecified, 1 UTC, 2 local
  bool operator==(const DateTime&) const = default;
};

template <>
const Members& MembersOf<DateTime>();

}  // namespace korvo::interface
