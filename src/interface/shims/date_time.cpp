/*
 * Connects moments in time to the functions that callers use. Most rows of
 * KORVO_DATE_TIME_FUNCTIONS name a method of DateTime or a function of values directly; the small
 * functions here step in where a unit, a format or a second conversion has to be fixed first. The
 * comparison rows come from KORVO_COMPARISONS. Making a moment from its parts stands apart from
 * the table, as an exported function of its own.
 */
#include "interface/shims/date_time.h"

#include "interface/shims/comparisons.h"
#include "values/date_time_text.h"
#include "values/local_time.h"

namespace korvo::interface {
namespace {

// What GetTypeCode answers, whatever the moment.
constexpr int32_t kTypeCode = 16;

// Reads the clock in UTC and converts afterwards, so there is one source of the time. Today is
// this moment's Date(), and thus follows the local day and not the UTC one.
DateTime Now() { return values::ToLocalTime(values::UtcNow()); }
// The file time is read as UTC and then converted. FromFileTimeUtc has a row that stops after the
// first step.
DateTime FromFileTime(int64_t fileTime) {
  return values::ToLocalTime(values::FromFileTimeUtc(fileTime));
}

// One body for the rows from AddMilliseconds to AddDays, which differ just in the ticks per unit:
// AddHours with 1.5 asks for one and a half times kTicksPerHour. AddTicks does not come this way,
// because a double cannot hold each large int64_t exactly.
template <int64_t ticksPerUnit>
DateTime AddUnits(const DateTime& time, double amount) {
  return time.AddUnits(amount, ticksPerUnit);
}

template <char16_t format>
Text Written(const DateTime& time) {
  // The round brackets matter: they make a text of one character, the format letter. With braces,
  // 1 would be taken as a character too and the text would have two.
  return values::FormatDateTime(time, Text(1, format));
}
// For a format that the caller gives, where Written has its letter fixed by the row. Both end in
// the same FormatDateTime.
Text WrittenAs(const DateTime& time, const Text& format) {
  return values::FormatDateTime(time, format);
}
// Has just the one parameter that its row lists, so the text is the caller's whole say in how it
// is read.
DateTime Parse(const Text& text) { return values::ParseDateTime(text); }
// Takes a single format, against which the text is read; Parse leaves the format out.
DateTime ParseExact(const Text& text, const Text& format) {
  return values::ParseDateTimeExact(text, format);
}

}  // namespace

// The third column tells overloads apart: SubtractV takes off a TimeSpan, and Subtract takes
// another DateTime. Brackets around (Sum<DateTime, TimeSpan>) and its like keep the preprocessor
// from splitting the row at the comma inside; templates with one argument do without. The letter
// given to Written decides the text, and its case counts: D is the long date and d the short one,
// T the long time and t the short one. KORVO_COMPARISONS gets the same P, so its rows become
// whatever the others become.
#define KORVO_DATE_TIME_FUNCTIONS(P)                                                               \
  P(Getter, DateTime, Ticks, int64_t, &DateTime::ticks)                                            \
  P(Getter, DateTime, Kind, int32_t, &DateTime::CallersKind)                                       \
  P(Getter, DateTime, Year, int32_t, &DateTime::Year)                                              \
  P(Getter, DateTime, Month, int32_t, &DateTime::Month)                                            \
  P(Getter, DateTime, Day, int32_t, &DateTime::Day)                                                \
  P(Getter, DateTime, DayOfWeek, int32_t, &DateTime::DayOfWeek)                                    \
  P(Getter, DateTime, DayOfYear, int32_t, &DateTime::DayOfYear)                                    \
  P(Getter, DateTime, Hour, int32_t, &DateTime::Hour)                                              \
  P(Getter, DateTime, Minute, int32_t, &DateTime::Minute)                                          \
  P(Getter, DateTime, Second, int32_t, &DateTime::Second)                                          \
  P(Getter, DateTime, Millisecond, int32_t, &DateTime::Millisecond)                                \
  P(Getter, DateTime, Date, Handle, &DateTime::Date)                                               \
  P(Getter, DateTime, TimeOfDay, Handle, &DateTime::TimeOfDay)                                     \
  P(StaticGetter, DateTime, UtcNow, Handle, values::UtcNow)                                        \
  P(StaticGetter, DateTime, Now, Handle, Now)                                                      \
  P(StaticGetter, DateTime, Today, Handle, [] { return Now().Date(); })                            \
  P(Static, DateTime, MinValue, MinValue, Handle, [] { return DateTime(); })                       \
  P(Static, DateTime, MaxValue, MaxValue, Handle, [] { return DateTime{DateTime::kMaxTicks}; })    \
  P(Static, DateTime, DaysInMonth, DaysInMonth, int32_t, &DateTime::DaysInMonth, int32_t, int32_t) \
  P(Static, DateTime, IsLeapYear, IsLeapYear, uint8_t, &DateTime::IsLeapYear, int32_t)             \
  P(Method, DateTime, Add, Add, Handle, (Sum<DateTime, TimeSpan>), Handle)                         \
  P(Method, DateTime, AddTicks, AddTicks, Handle, &DateTime::AddTicks, int64_t)                    \
  P(Method, DateTime, AddMilliseconds, AddMilliseconds, Handle,                                    \
    AddUnits<values::kTicksPerMillisecond>, double)                                                \
  P(Method, DateTime, AddSeconds, AddSeconds, Handle, AddUnits<values::kTicksPerSecond>, double)   \
  P(Method, DateTime, AddMinutes, AddMinutes, Handle, AddUnits<values::kTicksPerMinute>, double)   \
  P(Method, DateTime, AddHours, AddHours, Handle, AddUnits<values::kTicksPerHour>, double)         \
  P(Method, DateTime, AddDays, AddDays, Handle, AddUnits<values::kTicksPerDay>, double)            \
  P(Method, DateTime, AddMonths, AddMonths, Handle, &DateTime::AddMonths, int32_t)                 \
  P(Method, DateTime, AddYears, AddYears, Handle, &DateTime::AddYears, int32_t)                    \
  P(Method, DateTime, SubtractV, Subtract, Handle, (Difference<DateTime, TimeSpan>), Handle)       \
  P(Method, DateTime, Subtract, Subtract, Handle, (Difference<DateTime, DateTime>), Handle)        \
  P(Static, DateTime, op_Addition, op_Addition, Handle, (Sum<DateTime, TimeSpan>), Handle, Handle) \
  P(Static, DateTime, op_Subtraction, op_Subtraction, Handle, (Difference<DateTime, TimeSpan>),    \
    Handle, Handle)                                                                                \
  P(Static, DateTime, op_SubtractionDD, op_Subtraction, Handle, (Difference<DateTime, DateTime>),  \
    Handle, Handle)                                                                                \
  KORVO_COMPARISONS(P, DateTime)                                                                   \
  P(Method, DateTime, EqualsV, Equals, uint8_t, AreEqual<DateTime>, Handle)                        \
  P(Method, DateTime, GetHashCode, GetHashCode, int32_t, &DateTime::HashCode)                      \
  P(Method, DateTime, GetTypeCode, GetTypeCode, int32_t,                                           \
    [](const DateTime&) { return kTypeCode; })                                                     \
  P(Method, DateTime, ToLocalTime, ToLocalTime, Handle, values::ToLocalTime)                       \
  P(Method, DateTime, ToUniversalTime, ToUniversalTime, Handle, values::ToUniversalTime)           \
  P(Method, DateTime, IsDaylightSavingTime, IsDaylightSavingTime, uint8_t,                         \
    values::IsDaylightSavingTime)                                                                  \
  P(Method, DateTime, ToFileTime, ToFileTime, int64_t, values::ToFileTime)                         \
  P(Method, DateTime, ToFileTimeUtc, ToFileTimeUtc, int64_t, values::ToFileTimeUtc)                \
  P(Static, DateTime, FromFileTime, FromFileTime, Handle, FromFileTime, int64_t)                   \
  P(Static, DateTime, FromFileTimeUtc, FromFileTimeUtc, Handle, values::FromFileTimeUtc, int64_t)  \
  P(Method, DateTime, ToBinary, ToBinary, int64_t, values::ToBinary)                               \
  P(AfterWord, DateTime, FromBinary, FromBinary, Handle, values::FromBinary, int64_t)              \
  P(Method, DateTime, ToOADate, ToOADate, double, &DateTime::ToOADate)                             \
  P(Static, DateTime, FromOADate, FromOADate, Handle, &DateTime::FromOADate, double)               \
  P(Method, DateTime, ToString, ToString, char*, Written<u'G'>)                                    \
  P(Method, DateTime, ToStringF, ToString, char*, WrittenAs, const char*)                          \
  P(Method, DateTime, ToLongDateString, ToLongDateString, char*, Written<u'D'>)                    \
  P(Method, DateTime, ToShortDateString, ToShortDateString, char*, Written<u'd'>)                  \
  P(Method, DateTime, ToLongTimeString, ToLongTimeString, char*, Written<u'T'>)                    \
  P(Method, DateTime, ToShortTimeString, ToShortTimeString, char*, Written<u't'>)                  \
  P(Method, DateTime, GetDateTimeFormats, GetDateTimeFormats, IntPtrArray,                         \
    values::AllStandardTexts)                                                                      \
  P(Static, DateTime, Parse, Parse, Handle, Parse, const char*)                                    \
  P(Static, DateTime, ParseExactSF, ParseExact, Handle, ParseExact, const char*, const char*)
KORVO_CLASS(DateTime, KORVO_DATE_TIME_FUNCTIONS)

KORVO_EXPORT Handle DateTime_CreateDateTime(int32_t year, int32_t month, int32_t day, int32_t hour,
                                            int32_t minute, int32_t second, int32_t millisecond,
                                            ErrorSlot error) {
  // The moment is made inside the lambda so that FromParts runs under Call, which holds the
  // caller's error slot. Made before the call, a failure for parts that form no date would bypass
  // that slot.
  return Call(error, [&] {
    return DateTime::FromParts(year, month, day, hour, minute, second, millisecond);
  });
}

}  // namespace korvo::interface
