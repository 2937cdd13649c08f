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

KORVO_DATE_TIME_PROPERTIES(KORVO_VALUE_GETTER)
KORVO_COMPARISONS(DateTime, "Arg_MustBeDateTime")
KORVO_COMPARISON(DateTime, EqualsV, uint8_t, a == b)

// Exported functions without arguments, or of one date and time alone.
#define KORVO_MAKE_DATE(name, expression)                \
  KORVO_EXPORT Handle DateTime_##name(ErrorSlot error) { \
    return Call(error, [] { return expression; });       \
  }
#define KORVO_OF_DATE(name, Result, expression)                       \
  KORVO_EXPORT Result DateTime_##name(Handle date, ErrorSlot error) { \
    return Call(error, [&] {                                          \
      const auto time = Resolve<DateTime>(date);                      \
      return expression;                                              \
    });                                                               \
  }
// Those that add an amount to a date and time.
#define KORVO_ADD_TO_DATE(name, Amount, expression)                                     \
  KORVO_EXPORT Handle DateTime_Add##name(Handle date, Amount amount, ErrorSlot error) { \
    return Call(error, [&] {                                                            \
      const auto time = Resolve<DateTime>(date);                                        \
      return expression;                                                                \
    });                                                                                 \
  }

template <>
const Members& MembersOf<DateTime>() {
  static const Members members = {
      Method("Add", [](const DateTime& time, TimeSpan span) { return time + span; }),
      Method("Subtract", [](const DateTime& time, TimeSpan span) { return time - span; }),
      Method("Subtract", [](const DateTime& time, DateTime other) { return time - other; }),
      Method("AddMonths", &DateTime::AddMonths),
      Method("AddYears", &DateTime::AddYears),
      Method("Equals", EqualsValue<DateTime>),
      Method("GetHashCode", &DateTime::HashCode),
      Method("ToLocalTime", values::ToLocalTime),
      Method("ToUniversalTime", values::ToUniversalTime),
      Method("ToString", [](const DateTime& time) { return values::FormatDateTime(time, u"G"); }),
      Method("ToString", [](const DateTime& time,
                            const Text& format) { return values::FormatDateTime(time, format); }),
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

KORVO_MAKE_DATE(MinValue, DateTime())
KORVO_MAKE_DATE(MaxValue, DateTime{DateTime::kMaxTicks})
KORVO_MAKE_DATE(get_UtcNow, values::UtcNow())
KORVO_MAKE_DATE(get_Now, values::ToLocalTime(values::UtcNow()))
KORVO_MAKE_DATE(get_Today, values::ToLocalTime(values::UtcNow()).Date())

KORVO_EXPORT int32_t DateTime_DaysInMonth(int32_t year, int32_t month, ErrorSlot error) {
  return Call(error, [&] { return DateTime::DaysInMonth(year, month); });
}

KORVO_EXPORT uint8_t DateTime_IsLeapYear(int32_t year, ErrorSlot error) {
  return Call(error, [&] { return DateTime::IsLeapYear(year); });
}

KORVO_OF_DATE(GetHashCode, int32_t, time.HashCode())
KORVO_OF_DATE(GetTypeCode, int32_t, (static_cast<void>(time), 16))

KORVO_ADD_TO_DATE(Ticks, int64_t, time.AddTicks(amount))
KORVO_ADD_TO_DATE(Milliseconds, double, time.AddUnits(amount, values::kTicksPerMillisecond))
KORVO_ADD_TO_DATE(Seconds, double, time.AddUnits(amount, values::kTicksPerSecond))
KORVO_ADD_TO_DATE(Minutes, double, time.AddUnits(amount, values::kTicksPerMinute))
KORVO_ADD_TO_DATE(Hours, double, time.AddUnits(amount, values::kTicksPerHour))
KORVO_ADD_TO_DATE(Days, double, time.AddUnits(amount, values::kTicksPerDay))
KORVO_ADD_TO_DATE(Months, int32_t, time.AddMonths(amount))
KORVO_ADD_TO_DATE(Years, int32_t, time.AddYears(amount))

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

KORVO_OF_DATE(ToLocalTime, Handle, values::ToLocalTime(time))
KORVO_OF_DATE(ToUniversalTime, Handle, values::ToUniversalTime(time))
KORVO_OF_DATE(IsDaylightSavingTime, uint8_t, values::IsDaylightSavingTime(time))
KORVO_OF_DATE(ToFileTimeUtc, int64_t, values::ToFileTimeUtc(time))
KORVO_OF_DATE(ToFileTime, int64_t, values::ToFileTime(time))
KORVO_OF_DATE(ToBinary, int64_t, values::ToBinary(time))
KORVO_OF_DATE(ToOADate, double, time.ToOADate())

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

KORVO_OF_DATE(ToString, char*, values::FormatDateTime(time, u"G"))
KORVO_OF_DATE(ToLongDateString, char*, values::FormatDateTime(time, u"D"))
KORVO_OF_DATE(ToShortDateString, char*, values::FormatDateTime(time, u"d"))
KORVO_OF_DATE(ToLongTimeString, char*, values::FormatDateTime(time, u"T"))
KORVO_OF_DATE(ToShortTimeString, char*, values::FormatDateTime(time, u"t"))
KORVO_OF_DATE(GetDateTimeFormats, IntPtrArray, GetIntPtrArray(values::AllStandardTexts(time)))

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
