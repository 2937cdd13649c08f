#include "interface/shims/date_time.h"

#include "interface/export.h"
#include "interface/shims/comparisons.h"
#include "values/date_time_text.h"
#include "values/local_time.h"

namespace korvo::interface {

#define KORVO_DATE_TIME_PROPERTIES(P)            \
  P(DateTime, int64_t, Ticks, ticks)             \
  P(DateTime, int32_t, Kind, CallersKind)        \
  P(DateTime, int32_t, Year, Year)               \
  P(DateTime, int32_t, Month, Month)             \
  P(DateTime, int32_t, Day, Day)                 \
  P(DateTime, int32_t, DayOfWeek, DayOfWeek)     \
  P(DateTime, int32_t, DayOfYear, DayOfYear)     \
  P(DateTime, int32_t, Hour, Hour)               \
  P(DateTime, int32_t, Minute, Minute)           \
  P(DateTime, int32_t, Second, Second)           \
  P(DateTime, int32_t, Millisecond, Millisecond) \
  P(DateTime, Handle, Date, Date)                \
  P(DateTime, Handle, TimeOfDay, TimeOfDay)

// What a date and time tells without further arguments, and what can be added to it. As with the
// properties, both the exported functions and the members come from these lists.
#define KORVO_DATE_TIME_METHODS(P)                                     \
  P(GetHashCode, int32_t, time.HashCode())                             \
  P(ToLocalTime, Handle, values::ToLocalTime(time))                    \
  P(ToUniversalTime, Handle, values::ToUniversalTime(time))            \
  P(IsDaylightSavingTime, uint8_t, values::IsDaylightSavingTime(time)) \
  P(ToFileTimeUtc, int64_t, values::ToFileTimeUtc(time))               \
  P(ToFileTime, int64_t, values::ToFileTime(time))                     \
  P(ToBinary, int64_t, values::ToBinary(time))                         \
  P(ToOADate, double, time.ToOADate())                                 \
  P(ToString, char*, values::FormatDateTime(time, u"G"))               \
  P(ToLongDateString, char*, values::FormatDateTime(time, u"D"))       \
  P(ToShortDateString, char*, values::FormatDateTime(time, u"d"))      \
  P(ToLongTimeString, char*, values::FormatDateTime(time, u"T"))       \
  P(ToShortTimeString, char*, values::FormatDateTime(time, u"t"))
#define KORVO_DATE_TIME_SUMS(P)                                                   \
  P(AddTicks, int64_t, time.AddTicks(amount))                                     \
  P(AddMilliseconds, double, time.AddUnits(amount, values::kTicksPerMillisecond)) \
  P(AddSeconds, double, time.AddUnits(amount, values::kTicksPerSecond))           \
  P(AddMinutes, double, time.AddUnits(amount, values::kTicksPerMinute))           \
  P(AddHours, double, time.AddUnits(amount, values::kTicksPerHour))               \
  P(AddDays, double, time.AddUnits(amount, values::kTicksPerDay))                 \
  P(AddMonths, int32_t, time.AddMonths(amount))                                   \
  P(AddYears, int32_t, time.AddYears(amount))

#define KORVO_EXPORT_METHOD(name, Result, expression)                 \
  KORVO_EXPORT Result DateTime_##name(Handle date, ErrorSlot error) { \
    return Call(error, [&] {                                          \
      const auto time = Resolve<DateTime>(date);                      \
      return expression;                                              \
    });                                                               \
  }
#define KORVO_EXPORT_SUM(name, Amount, expression)                                   \
  KORVO_EXPORT Handle DateTime_##name(Handle date, Amount amount, ErrorSlot error) { \
    return Call(error, [&] {                                                         \
      const auto time = Resolve<DateTime>(date);                                     \
      return expression;                                                             \
    });                                                                              \
  }
#define KORVO_METHOD(name, Result, expression) \
  Method(#name, [](const DateTime& time) { return expression; }),
#define KORVO_SUM(name, Amount, expression) \
  Method(#name, [](const DateTime& time, Amount amount) { return expression; }),

KORVO_DATE_TIME_PROPERTIES(KORVO_VALUE_GETTER)
KORVO_DATE_TIME_METHODS(KORVO_EXPORT_METHOD)
KORVO_DATE_TIME_SUMS(KORVO_EXPORT_SUM)
KORVO_COMPARISONS(DateTime, "Arg_MustBeDateTime")
KORVO_COMPARISON(DateTime, EqualsV, uint8_t, a == b)

template <>
const Members& MembersOf<DateTime>() {
  static const Members members = {
      Method("Add", [](const DateTime& time, TimeSpan span) { return time + span; }),
      Method("Subtract", [](const DateTime& time, TimeSpan span) { return time - span; }),
      Method("Subtract", [](const DateTime& time, DateTime other) { return time - other; }),
      Method("Equals", EqualsValue<DateTime>),
      Method("ToString", [](const DateTime& time,
                            const Text& format) { return values::FormatDateTime(time, format); }),
      KORVO_DATE_TIME_METHODS(KORVO_METHOD) KORVO_DATE_TIME_SUMS(KORVO_SUM)
          KORVO_DATE_TIME_PROPERTIES(KORVO_PROPERTY)};
  return members;
}

KORVO_EXPORT Handle DateTime_CreateDateTime(int32_t year, int32_t month, int32_t day, int32_t hour,
                                            int32_t minute, int32_t second, int32_t millisecond,
                                            ErrorSlot error) {
  return Call(error, [&] {
    return DateTime::FromParts(year, month, day, hour, minute, second, millisecond);
  });
}

KORVO_EXPORT Handle DateTime_MinValue(ErrorSlot error) {
  return Call(error, [] { return DateTime(); });
}
KORVO_EXPORT Handle DateTime_MaxValue(ErrorSlot error) {
  return Call(error, [] { return DateTime{DateTime::kMaxTicks}; });
}
KORVO_EXPORT Handle DateTime_get_UtcNow(ErrorSlot error) {
  return Call(error, [] { return values::UtcNow(); });
}
KORVO_EXPORT Handle DateTime_get_Now(ErrorSlot error) {
  return Call(error, [] { return values::ToLocalTime(values::UtcNow()); });
}
KORVO_EXPORT Handle DateTime_get_Today(ErrorSlot error) {
  return Call(error, [] { return values::ToLocalTime(values::UtcNow()).Date(); });
}

KORVO_EXPORT int32_t DateTime_DaysInMonth(int32_t year, int32_t month, ErrorSlot error) {
  return Call(error, [&] { return DateTime::DaysInMonth(year, month); });
}

KORVO_EXPORT uint8_t DateTime_IsLeapYear(int32_t year, ErrorSlot error) {
  return Call(error, [&] { return DateTime::IsLeapYear(year); });
}

KORVO_EXPORT int32_t DateTime_GetTypeCode(Handle date, ErrorSlot error) {
  return Call(error, [&] {
    Resolve<DateTime>(date);
    return 16;
  });
}

KORVO_EXPORT Handle DateTime_Add(Handle date, Handle span, ErrorSlot error) {
  return Call(error, [&] { return Resolve<DateTime>(date) + Resolve<TimeSpan>(span); });
}

KORVO_EXPORT Handle DateTime_op_Addition(Handle date, Handle span, ErrorSlot error) {
  return DateTime_Add(date, span, error);
}

KORVO_EXPORT Handle DateTime_SubtractV(Handle date, Handle span, ErrorSlot error) {
  return Call(error, [&] { return Resolve<DateTime>(date) - Resolve<TimeSpan>(span); });
}

KORVO_EXPORT Handle DateTime_op_Subtraction(Handle date, Handle span, ErrorSlot error) {
  return DateTime_SubtractV(date, span, error);
}

KORVO_EXPORT Handle DateTime_Subtract(Handle a, Handle b, ErrorSlot error) {
  return Call(error, [&] { return Resolve<DateTime>(a) - Resolve<DateTime>(b); });
}

KORVO_EXPORT Handle DateTime_op_SubtractionDD(Handle a, Handle b, ErrorSlot error) {
  return DateTime_Subtract(a, b, error);
}

KORVO_EXPORT Handle DateTime_FromFileTimeUtc(int64_t fileTime, ErrorSlot error) {
  return Call(error, [&] { return values::FromFileTimeUtc(fileTime); });
}

KORVO_EXPORT Handle DateTime_FromFileTime(int64_t fileTime, ErrorSlot error) {
  return Call(error, [&] { return values::ToLocalTime(values::FromFileTimeUtc(fileTime)); });
}

KORVO_EXPORT Handle DateTime_FromBinary(Handle, int64_t binary, ErrorSlot error) {
  return Call(error, [&] { return values::FromBinary(binary); });
}

KORVO_EXPORT Handle DateTime_FromOADate(double days, ErrorSlot error) {
  return Call(error, [&] { return DateTime::FromOADate(days); });
}

KORVO_EXPORT IntPtrArray DateTime_GetDateTimeFormats(Handle date, ErrorSlot error) {
  return Call(error,
              [&] { return GetIntPtrArray(values::AllStandardTexts(Resolve<DateTime>(date))); });
}

KORVO_EXPORT char* DateTime_ToStringF(Handle date, const char* format, ErrorSlot error) {
  return Call(error,
              [&] { return values::FormatDateTime(Resolve<DateTime>(date), PtrToString(format)); });
}

KORVO_EXPORT Handle DateTime_Parse(const char* text, ErrorSlot error) {
  return Call(error, [&] { return values::ParseDateTime(PtrToString(text)); });
}

KORVO_EXPORT Handle DateTime_ParseExactSF(const char* text, const char* format, ErrorSlot error) {
  return Call(error,
              [&] { return values::ParseDateTimeExact(PtrToString(text), PtrToString(format)); });
}

}  // namespace korvo::interface
