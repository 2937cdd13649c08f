#pragma once

#include <compare>
#include <cstdint>

#include "values/time_span.h"

namespace korvo::values {

// A moment of the Gregorian calendar as ticks since the start of the year 1, at most to the end of
// the year 9999. What falls outside fails. Comparisons leave the kind out.
struct DateTime {
  enum Kind : int32_t {
    kUnspecified,
    kUtc,
    kLocal,
    kOtherLocal,  // local, of an hour that the clock shows twice the one that kLocal is not
  };
  static constexpr int64_t kMaxTicks = 3'155'378'975'999'999'999;
  static constexpr int64_t kUnixEpoch = 621'355'968'000'000'000;

  int64_t ticks = 0;
  Kind kind = kUnspecified;

  static DateTime FromParts(int32_t year, int32_t month, int32_t day, int32_t hour, int32_t minute,
                            int32_t second, int32_t millisecond);
  static int32_t DaysInMonth(int32_t year, int32_t month);
  static bool IsLeapYear(int32_t year);

  int32_t Year() const;
  int32_t Month() const;
  int32_t Day() const;
  int32_t DayOfWeek() const { return (ticks / kTicksPerDay + 1) % 7; }  // 0 is Sunday
  int32_t DayOfYear() const;
  int32_t Hour() const { return TimeOfDay().Hours(); }
  int32_t Minute() const { return TimeOfDay().Minutes(); }
  int32_t Second() const { return TimeOfDay().Seconds(); }
  int32_t Millisecond() const { return TimeOfDay().Milliseconds(); }
  DateTime Date() const { return {ticks - ticks % kTicksPerDay, kind}; }
  TimeSpan TimeOfDay() const { return {ticks % kTicksPerDay}; }
  int32_t CallersKind() const { return kind == kOtherLocal ? kLocal : kind; }
  int32_t HashCode() const { return TimeSpan{ticks}.HashCode(); }
  bool IsLocal() const { return kind == kLocal || kind == kOtherLocal; }

  DateTime AddTicks(int64_t amount) const;
  DateTime AddUnits(double amount, int64_t ticksPerUnit) const;  // drops what is less than a tick
  // The last day of a month stands in for a later one that it lacks.
  DateTime AddMonths(int32_t months) const;
  DateTime AddYears(int32_t years) const;

  // Days since the end of 1899, as spreadsheets count them.
  double ToOADate() const;
  static DateTime FromOADate(double days);

  bool operator==(const DateTime& other) const { return ticks == other.ticks; }
  auto operator<=>(const DateTime& other) const { return ticks <=> other.ticks; }
};

inline DateTime operator+(const DateTime& time, TimeSpan span) { return time.AddTicks(span.ticks); }
DateTime operator-(const DateTime& time, TimeSpan span);
inline TimeSpan operator-(const DateTime& a, const DateTime& b) { return {a.ticks - b.ticks}; }

}  // namespace korvo::values
