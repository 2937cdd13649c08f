/*
 * Gives callers spans of time through handles, where a span is a signed 64-bit number of ticks.
 * Spans are made from ticks, from an amount of some unit, from separate parts or from text;
 * operations on them give new spans and change none. The small functions at the top exist to give
 * the list a plain function of the right shape, and KORVO_CLASS turns the list into exports, one
 * of which is called again at the end.
 */
#include "interface/shims/time_span.h"

#include <limits>

#include "interface/shims/comparisons.h"
#include "values/date_time.h"

namespace korvo::interface {
namespace {

// The ticks are a template argument, which leaves a function without parameters, as the rows Zero,
// MaxValue and MinValue need. The limits of int64_t are the limits of a span: 9223372036854775807
// ticks at most.
template <int64_t ticks>
TimeSpan Constant() {
  return {ticks};
}
// Kept apart from FromUnits because that one takes a double, which holds whole numbers exactly
// only up to 9007199254740992; ticks given as int64_t keep their last digit.
TimeSpan FromTicks(int64_t ticks) { return {ticks}; }
// Fixes the unit at compile time, so that the function left over takes the amount alone, as
// FromSeconds and its like do.
template <int64_t ticksPerUnit>
TimeSpan FromUnits(double amount) {
  return TimeSpan::FromUnits(amount, ticksPerUnit);
}

// ToString can be called with or without a format, so its bare name would not settle which is
// meant. This function and the next each pin down one form.
Text Written(const TimeSpan& span) { return span.ToString(); }
Text WrittenAs(const TimeSpan& span, const Text& format) { return span.ToString(format); }
// The operator gets its span as an argument, not as the object it is called on. Going through
// Negate keeps both in step, also for the smallest span, whose counterpart 9223372036854775808
// does not fit into int64_t.
TimeSpan Negative(const TimeSpan& span) { return span.Negate(); }
TimeSpan Parse(const Text& text) { return TimeSpan::Parse(text); }

}  // namespace

// Makes two rows for a unit by joining names. Seconds and Second give FromSeconds, which uses
// kTicksPerSecond, and TicksPerSecond, which returns it. The singular must therefore match the end
// of a constant in values, letter for letter.
#define KORVO_TIME_UNIT(P, plural, singular)                                                      \
  P(Static, TimeSpan, From##plural, From##plural, Handle, FromUnits<values::kTicksPer##singular>, \
    double)                                                                                       \
  P(Static, TimeSpan, TicksPer##singular, TicksPer##singular, int64_t,                            \
    [] { return values::kTicksPer##singular; })

// In a Method row the object is the first argument, so Subtract and op_Subtraction can share one
// Difference: 5 ticks less 3 are 2 either way. The parentheses around it and around Sum protect
// the comma between the template arguments from the preprocessor.
#define KORVO_TIME_SPAN_FUNCTIONS(P)                                                               \
  P(Getter, TimeSpan, Ticks, int64_t, &TimeSpan::ticks)                                            \
  P(Getter, TimeSpan, Days, int32_t, &TimeSpan::Days)                                              \
  P(Getter, TimeSpan, Hours, int32_t, &TimeSpan::Hours)                                            \
  P(Getter, TimeSpan, Minutes, int32_t, &TimeSpan::Minutes)                                        \
  P(Getter, TimeSpan, Seconds, int32_t, &TimeSpan::Seconds)                                        \
  P(Getter, TimeSpan, Milliseconds, int32_t, &TimeSpan::Milliseconds)                              \
  P(Getter, TimeSpan, TotalDays, double, &TimeSpan::TotalDays)                                     \
  P(Getter, TimeSpan, TotalHours, double, &TimeSpan::TotalHours)                                   \
  P(Getter, TimeSpan, TotalMinutes, double, &TimeSpan::TotalMinutes)                               \
  P(Getter, TimeSpan, TotalSeconds, double, &TimeSpan::TotalSeconds)                               \
  P(Getter, TimeSpan, TotalMilliseconds, double, &TimeSpan::TotalMilliseconds)                     \
  P(Static, TimeSpan, Zero, Zero, Handle, Constant<0>)                                             \
  P(Static, TimeSpan, MaxValue, MaxValue, Handle, Constant<std::numeric_limits<int64_t>::max()>)   \
  P(Static, TimeSpan, MinValue, MinValue, Handle, Constant<std::numeric_limits<int64_t>::min()>)   \
  P(Static, TimeSpan, FromTicks, FromTicks, Handle, FromTicks, int64_t)                            \
  KORVO_TIME_UNIT(P, Milliseconds, Millisecond)                                                    \
  KORVO_TIME_UNIT(P, Seconds, Second)                                                              \
  KORVO_TIME_UNIT(P, Minutes, Minute)                                                              \
  KORVO_TIME_UNIT(P, Hours, Hour)                                                                  \
  KORVO_TIME_UNIT(P, Days, Day)                                                                    \
  P(Method, TimeSpan, Add, Add, Handle, (Sum<TimeSpan, TimeSpan>), Handle)                         \
  P(Method, TimeSpan, Subtract, Subtract, Handle, (Difference<TimeSpan, TimeSpan>), Handle)        \
  P(Static, TimeSpan, op_Addition, op_Addition, Handle, (Sum<TimeSpan, TimeSpan>), Handle, Handle) \
  P(Static, TimeSpan, op_Subtraction, op_Subtraction, Handle, (Difference<TimeSpan, TimeSpan>),    \
    Handle, Handle)                                                                                \
  P(Method, TimeSpan, Duration, Duration, Handle, &TimeSpan::Duration)                             \
  P(Method, TimeSpan, Negate, Negate, Handle, &TimeSpan::Negate)                                   \
  P(Static, TimeSpan, op_UnaryNegation, op_UnaryNegation, Handle, Negative, Handle)                \
  KORVO_COMPARISONS(P, TimeSpan)                                                                   \
  P(Method, TimeSpan, EqualsO, Equals, uint8_t, AreEqual<TimeSpan>, Handle)                        \
  P(Method, TimeSpan, GetHashCode, GetHashCode, int32_t, &TimeSpan::HashCode)                      \
  P(Method, TimeSpan, ToString, ToString, char*, Written)                                          \
  P(Method, TimeSpan, ToStringF, ToString, char*, WrittenAs, const char*)                          \
  P(Static, TimeSpan, Parse, Parse, Handle, Parse, const char*)
// Has to stand before the last function, which calls the generated TimeSpan_FromTicks.
KORVO_CLASS(TimeSpan, KORVO_TIME_SPAN_FUNCTIONS)

KORVO_EXPORT Handle TimeSpan_CreateTimeSpan(int32_t days, int32_t hours, int32_t minutes,
                                            int32_t seconds, int32_t milliseconds,
                                            ErrorSlot error) {
  // All five parts are int32_t, so a changed order would still compile; they go from days down to
  // milliseconds. FromParts runs inside the lambda, so what it throws is thrown within Call.
  return Call(error,
              [&] { return TimeSpan::FromParts(days, hours, minutes, seconds, milliseconds); });
}

// Needs no Call of its own: the generated function gets the error slot and does the whole work.
KORVO_EXPORT Handle TimeSpan_CreateTimeSpanT(int64_t ticks, ErrorSlot error) {
  return TimeSpan_FromTicks(ticks, error);
}

}  // namespace korvo::interface
