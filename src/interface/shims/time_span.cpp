#include "interface/shims/time_span.h"

#include <limits>

#include "interface/export.h"
#include "interface/shims/comparisons.h"

namespace korvo::interface {

#define KORVO_TIME_SPAN_PROPERTIES(P)              \
  P(TimeSpan, int64_t, Ticks, ticks)               \
  P(TimeSpan, int32_t, Days, Days)                 \
  P(TimeSpan, int32_t, Hours, Hours)               \
  P(TimeSpan, int32_t, Minutes, Minutes)           \
  P(TimeSpan, int32_t, Seconds, Seconds)           \
  P(TimeSpan, int32_t, Milliseconds, Milliseconds) \
  P(TimeSpan, double, TotalDays, TotalDays)        \
  P(TimeSpan, double, TotalHours, TotalHours)      \
  P(TimeSpan, double, TotalMinutes, TotalMinutes)  \
  P(TimeSpan, double, TotalSeconds, TotalSeconds)  \
  P(TimeSpan, double, TotalMilliseconds, TotalMilliseconds)

KORVO_TIME_SPAN_PROPERTIES(KORVO_VALUE_GETTER)
KORVO_COMPARISONS(TimeSpan, "Arg_MustBeTimeSpan")
KORVO_COMPARISON(TimeSpan, EqualsO, uint8_t, a == b)

template <>
const Members& MembersOf<TimeSpan>() {
  static const Members members = {
      Method("Add", [](const TimeSpan& a, TimeSpan b) { return a + b; }),
      Method("Subtract", [](const TimeSpan& a, TimeSpan b) { return a - b; }),
      Method("Duration", &TimeSpan::Duration),
      Method("Negate", &TimeSpan::Negate),
      Method("Equals", EqualsValue<TimeSpan>),
      Method("GetHashCode", &TimeSpan::HashCode),
      Method("ToString", [](const TimeSpan& span) { return span.ToString(); }),
      Method("ToString",
             [](const TimeSpan& span, const Text& format) { return span.ToString(format); }),
      KORVO_TIME_SPAN_PROPERTIES(KORVO_PROPERTY)};
  return members;
}

KORVO_EXPORT Handle TimeSpan_CreateTimeSpan(int32_t days, int32_t hours, int32_t minutes,
                                            int32_t seconds, int32_t milliseconds,
                                            ErrorSlot error) {
  return Call(error,
              [&] { return TimeSpan::FromParts(days, hours, minutes, seconds, milliseconds); });
}

KORVO_EXPORT Handle TimeSpan_CreateTimeSpanT(int64_t ticks, ErrorSlot error) {
  return Call(error, [&] { return TimeSpan{ticks}; });
}

KORVO_EXPORT Handle TimeSpan_FromTicks(int64_t ticks, ErrorSlot error) {
  return TimeSpan_CreateTimeSpanT(ticks, error);
}

#define KORVO_TIME_UNIT(plural, singular)                                                         \
  KORVO_EXPORT Handle TimeSpan_From##plural(double amount, ErrorSlot error) {                     \
    return Call(error, [&] { return TimeSpan::FromUnits(amount, values::kTicksPer##singular); }); \
  }                                                                                               \
  KORVO_EXPORT int64_t TimeSpan_TicksPer##singular(ErrorSlot) {                                   \
    return values::kTicksPer##singular;                                                           \
  }
KORVO_TIME_UNIT(Milliseconds, Millisecond)
KORVO_TIME_UNIT(Seconds, Second)
KORVO_TIME_UNIT(Minutes, Minute)
KORVO_TIME_UNIT(Hours, Hour)
KORVO_TIME_UNIT(Days, Day)

KORVO_EXPORT Handle TimeSpan_Zero(ErrorSlot error) { return TimeSpan_FromTicks(0, error); }
KORVO_EXPORT Handle TimeSpan_MaxValue(ErrorSlot error) {
  return TimeSpan_FromTicks(std::numeric_limits<int64_t>::max(), error);
}
KORVO_EXPORT Handle TimeSpan_MinValue(ErrorSlot error) {
  return TimeSpan_FromTicks(std::numeric_limits<int64_t>::min(), error);
}

KORVO_EXPORT int32_t TimeSpan_GetHashCode(Handle span, ErrorSlot error) {
  return Call(error, [&] { return Resolve<TimeSpan>(span).HashCode(); });
}

KORVO_EXPORT Handle TimeSpan_Add(Handle a, Handle b, ErrorSlot error) {
  return Call(error, [&] { return Resolve<TimeSpan>(a) + Resolve<TimeSpan>(b); });
}

KORVO_EXPORT Handle TimeSpan_op_Addition(Handle a, Handle b, ErrorSlot error) {
  return TimeSpan_Add(a, b, error);
}

KORVO_EXPORT Handle TimeSpan_Subtract(Handle a, Handle b, ErrorSlot error) {
  return Call(error, [&] { return Resolve<TimeSpan>(a) - Resolve<TimeSpan>(b); });
}

KORVO_EXPORT Handle TimeSpan_op_Subtraction(Handle a, Handle b, ErrorSlot error) {
  return TimeSpan_Subtract(a, b, error);
}

KORVO_EXPORT Handle TimeSpan_Duration(Handle span, ErrorSlot error) {
  return Call(error, [&] { return Resolve<TimeSpan>(span).Duration(); });
}

KORVO_EXPORT Handle TimeSpan_Negate(Handle span, ErrorSlot error) {
  return Call(error, [&] { return Resolve<TimeSpan>(span).Negate(); });
}

KORVO_EXPORT Handle TimeSpan_op_UnaryNegation(Handle span, ErrorSlot error) {
  return TimeSpan_Negate(span, error);
}

KORVO_EXPORT char* TimeSpan_ToString(Handle span, ErrorSlot error) {
  return Call(error, [&] { return Resolve<TimeSpan>(span).ToString(); });
}

KORVO_EXPORT char* TimeSpan_ToStringF(Handle span, const char* format, ErrorSlot error) {
  return Call(error, [&] { return Resolve<TimeSpan>(span).ToString(PtrToString(format)); });
}

KORVO_EXPORT Handle TimeSpan_Parse(const char* text, ErrorSlot error) {
  return Call(error, [&] { return TimeSpan::Parse(PtrToString(text)); });
}

}  // namespace korvo::interface
