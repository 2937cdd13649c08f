/*
 * Does calendar arithmetic on DateTime, whose value is a count of ticks since the start of the
 * year 1. Year, month and day are not stored: DateOf turns ticks into a std::chrono date and
 * TicksOf turns one back, both by way of days from 1970. Additions end in AddTicks or MovedTo,
 * which keep the kind and refuse results outside the years 1 to 9999.
 */
#include "values/date_time.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <limits>

#include "common/errors.h"

namespace korvo::values {
namespace {

constexpr int64_t kOAEpoch = 599'264'352'000'000'000;  // 1899-12-30
constexpr int64_t kMillisecondsPerDay = kTicksPerDay / kTicksPerMillisecond;
constexpr int32_t kMaxYear = 9999;

std::chrono::year_month_day DateOf(int64_t ticks) {
  // The time of day is cut off before the division, which rounds towards zero. Noon on 1969-12-31
  // would otherwise be -0.5 days, thus 0, and land on 1970-01-01 instead of -1.
  const int64_t unixDay = (ticks - ticks % kTicksPerDay - DateTime::kUnixEpoch) / kTicksPerDay;
  return std::chrono::sys_days(std::chrono::days(unixDay));
}

std::chrono::year_month_day CalendarDay(int32_t year, int32_t month, int32_t day) {
  return {std::chrono::year(year), std::chrono::month(month), std::chrono::day(day)};
}

int64_t TicksOf(std::chrono::year_month_day date) {
  const auto unixDay = std::chrono::sys_days(date).time_since_epoch().count();
  return DateTime::kUnixEpoch + unixDay * kTicksPerDay;
}

bool IsWithin(int64_t value, int64_t first, int64_t last) {
  return value >= first && value <= last;
}

void Check(bool isValid, const char* failure) {
  if (!isValid) throw ArgumentOutOfRangeException(failure);
}

// `time` on another day, or on the last one of a month that is too short.
DateTime MovedTo(const DateTime& time, int64_t year, int32_t month, int32_t day) {
  // Must come before DaysInMonth, which would report a bad year with another message, and before
  // the year is narrowed to 32 bits.
  Check(IsWithin(year, 1, kMaxYear), "ArgumentOutOfRange_DateArithmetic");
  const auto moved = CalendarDay(year, month, std::min(day, DateTime::DaysInMonth(year, month)));
  return {TicksOf(moved) + time.TimeOfDay().ticks, time.kind};
}

}  // namespace

DateTime DateTime::FromParts(int32_t year, int32_t month, int32_t day, int32_t hour, int32_t minute,
                             int32_t second, int32_t millisecond) {
  Check(IsWithin(millisecond, 0, 999), "ArgumentOutOfRange_Range, 0, 999");
  // The order matters: DaysInMonth throws failures of its own for a bad year or month.
  Check(IsWithin(year, 1, kMaxYear) && IsWithin(month, 1, 12) &&
            IsWithin(day, 1, DaysInMonth(year, month)),
        "ArgumentOutOfRange_BadYearMonthDay");
  Check(IsWithin(hour, 0, 23) && IsWithin(minute, 0, 59) && IsWithin(second, 0, 59),
        "ArgumentOutOfRange_BadHourMinuteSecond");
  return {TicksOf(CalendarDay(year, month, day)) +
          TimeSpan::FromParts(0, hour, minute, second, millisecond).ticks};
}

int32_t DateTime::DaysInMonth(int32_t year, int32_t month) {
  Check(IsWithin(month, 1, 12), "ArgumentOutOfRange_Month");
  // Asked for each month, not just February, so that a bad year fails in all of them.
  const bool isLeap = IsLeapYear(year);
  if (month == 2) return isLeap ? 29 : 28;
  return month == 4 || month == 6 || month == 9 || month == 11 ? 30 : 31;
}

bool DateTime::IsLeapYear(int32_t year) {
  Check(IsWithin(year, 1, kMaxYear), "ArgumentOutOfRange_Year");
  return std::chrono::year(year).is_leap();
}

int32_t DateTime::Year() const { return int{DateOf(ticks).year()}; }
int32_t DateTime::Month() const { return unsigned{DateOf(ticks).month()}; }
int32_t DateTime::Day() const { return unsigned{DateOf(ticks).day()}; }
int32_t DateTime::DayOfYear() const {
  return (ticks - TicksOf(CalendarDay(Year(), 1, 1))) / kTicksPerDay + 1;
}

DateTime DateTime::AddTicks(int64_t amount) const {
  DateTime result{0, kind};
  // An overflow of 64 bits and a result outside the calendar fail alike.
  const bool isTooFar = __builtin_add_overflow(ticks, amount, &result.ticks);
  Check(!isTooFar && IsWithin(result.ticks, 0, kMaxTicks), "ArgumentOutOfRange_DateArithmetic");
  return result;
}

DateTime DateTime::AddUnits(double amount, int64_t ticksPerUnit) const {
  // Written as a negation so that NaN passes here and gets the message of the next check. The
  // limit also keeps the product of the whole units below from overflowing.
  Check(!(std::abs(amount) > kMaxTicks / ticksPerUnit), "ArgumentOutOfRange_AddValue");
  Check(!std::isnan(amount), "ArgumentOutOfRange_DateArithmetic");
  const double whole = std::trunc(amount);
  // Whole units are multiplied as integers, since a double lacks the digits for large tick counts.
  // 1.5 days are one day's ticks plus half of them.
  return AddTicks(static_cast<int64_t>(whole) * ticksPerUnit +
                  static_cast<int64_t>((amount - whole) * ticksPerUnit));
}

DateTime DateTime::AddMonths(int32_t months) const {
  Check(IsWithin(months, -120'000, 120'000), "ArgumentOutOfRange_DateTimeBadMonths");
  // Counts months from January of the year 0. November 2023 plus 3 is 24289, which divides into
  // the year 2024 and remainder 1, February.
  const int32_t all = Year() * 12 + Month() - 1 + months;
  // A negative count would give a negative remainder below. Counts from 0 to 11 mean the year 0,
  // which MovedTo refuses.
  Check(all >= 0, "ArgumentOutOfRange_DateArithmetic");
  return MovedTo(*this, all / 12, all % 12 + 1, Day());
}

DateTime DateTime::AddYears(int32_t years) const {
  Check(IsWithin(years, -10'000, 10'000), "ArgumentOutOfRange_DateTimeBadYears");
  return MovedTo(*this, Year() + years, Month(), Day());
}

// Days count to either side of the epoch, times always forwards: -1.25 is a quarter past the day
// before it.
double DateTime::ToOADate() const {
  if (ticks == 0) return 0;
  const int64_t moment = ticks < kTicksPerDay ? ticks + kOAEpoch : ticks;  // a time alone
  if (moment < TicksOf(CalendarDay(100, 1, 1))) throw OverflowException("Arg_OleAutDateInvalid");
  int64_t milliseconds = (moment - kOAEpoch) / kTicksPerMillisecond;
  const int64_t time = milliseconds % kMillisecondsPerDay;
  // 06:00 on 1899-12-29 is 18 hours before the epoch, -64,800,000 ms. Taking off twice the
  // 21,600,000 ms since midnight gives -108,000,000, which is -1.25 days.
  if (time < 0) milliseconds -= 2 * (kMillisecondsPerDay + time);
  return static_cast<double>(milliseconds) / kMillisecondsPerDay;
}

DateTime DateTime::FromOADate(double days) {
  // Also refuses NaN, for which both comparisons are false.
  if (!(days > -657'435 && days < 2'958'466)) throw ArgumentException("Arg_OleAutDateInvalid");
  // The cast cuts towards zero, so adding half rounds to the nearest millisecond on both sides.
  auto milliseconds = static_cast<int64_t>(days * kMillisecondsPerDay + (days < 0 ? -0.5 : 0.5));
  // Undoes the mirroring: -1.25 days are -108,000,000 ms with remainder -21,600,000, and become
  // -64,800,000.
  if (milliseconds < 0) milliseconds -= 2 * (milliseconds % kMillisecondsPerDay);
  milliseconds += kOAEpoch / kTicksPerMillisecond;
  // Rounding can carry a value just under the upper limit into the year 10000.
  if (!IsWithin(milliseconds, 0, kMaxTicks / kTicksPerMillisecond)) {
    throw ArgumentException("Arg_OleAutDateScale");
  }
  return {milliseconds * kTicksPerMillisecond};
}

DateTime operator-(const DateTime& time, TimeSpan span) {
  // The smallest span has no counterpart; one tick less leads too far as well.
  constexpr int64_t kMax = std::numeric_limits<int64_t>::max();
  return time.AddTicks(span.ticks < -kMax ? kMax : -span.ticks);
}

}  // namespace korvo::values
