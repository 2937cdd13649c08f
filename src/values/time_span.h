#pragma once

#include <compare>
#include <cstdint>

#include "common/text.h"

namespace korvo::values {

inline constexpr int64_t kTicksPerMillisecond = 10'000;
inline constexpr int64_t kTicksPerSecond = 1000 * kTicksPerMillisecond;
inline constexpr int64_t kTicksPerMinute = 60 * kTicksPerSecond;
inline constexpr int64_t kTicksPerHour = 60 * kTicksPerMinute;
inline constexpr int64_t kTicksPerDay = 24 * kTicksPerHour;

// A length of time in ticks of 100 ns, to either side. What does not fit fails.
struct TimeSpan {
  int64_t ticks = 0;

  static TimeSpan FromParts(int32_t days, int32_t hours, int32_t minutes, int32_t seconds,
                            int32_t milliseconds);
  // Drops what is less than a tick.
  static TimeSpan FromUnits(double amount, int64_t ticksPerUnit);
  // Blanks and a minus; days, or "[days.]hh:mm[:ss[.fffffff]]", or what "g" and "G" write.
  static TimeSpan Parse(TextView text);

  // -90 minutes are -1 hours and -30 minutes.
  int32_t Days() const { return static_cast<int32_t>(ticks / kTicksPerDay); }
  int32_t Hours() const { return ticks / kTicksPerHour % 24; }
  int32_t Minutes() const { return ticks / kTicksPerMinute % 60; }
  int32_t Seconds() const { return ticks / kTicksPerSecond % 60; }
  int32_t Milliseconds() const { return ticks / kTicksPerMillisecond % 1000; }
  double TotalDays() const { return ticks / double{kTicksPerDay}; }
  double TotalHours() const { return ticks / double{kTicksPerHour}; }
  double TotalMinutes() const { return ticks / double{kTicksPerMinute}; }
  double TotalSeconds() const { return ticks / double{kTicksPerSecond}; }
  double TotalMilliseconds() const;  // never more than whole ones fit

  TimeSpan Duration() const;
  TimeSpan Negate() const;
  int32_t HashCode() const { return static_cast<int32_t>(ticks ^ ticks >> 32); }

  // "1.12:00:00.0000001", the same everywhere.
  Text ToString() const;
  // "c", "t" and "T" as above; "G" and "g" long and short, with the culture's decimal separator;
  // or a pattern of d, h, m, s, f and F, which leaves the sign out.
  Text ToString(TextView format) const;

  auto operator<=>(const TimeSpan&) const = default;
};

TimeSpan operator+(TimeSpan a, TimeSpan b);
TimeSpan operator-(TimeSpan a, TimeSpan b);

}  // namespace korvo::values
