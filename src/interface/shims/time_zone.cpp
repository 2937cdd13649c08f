/*
 * Exposes the time zone type and its daylight periods to the interface layer. One macro table
 * gives each function its kind, names, result type and the C++ callable behind it, and KORVO_CLASS
 * expands that table for TimeZone. The daylight period has no functions here, just a list of three
 * properties.
 */
#include "interface/shims/time_zone.h"

#include "interface/shims/functions.h"

namespace korvo::interface {
namespace {

// A null period contains no time, so it yields false and is not dereferenced.
bool IsWithin(const DateTime& time, const std::shared_ptr<DaylightPeriod>& period) {
  return period && period->Contains(time);
}

}  // namespace

// Two rows share the second name IsDaylightSavingTime. Their first names differ, with TD at the
// end of the static one, and keep them apart.
#define KORVO_TIME_ZONE_FUNCTIONS(P)                                                           \
  P(StaticGetter, TimeZone, CurrentTimeZone, Handle, &TimeZone::Current)                       \
  P(Getter, TimeZone, StandardName, char*, &TimeZone::StandardName)                            \
  P(Getter, TimeZone, DaylightName, char*, &TimeZone::DaylightName)                            \
  P(Method, TimeZone, GetDaylightChanges, GetDaylightChanges, Handle, &TimeZone::PeriodOf,     \
    int32_t)                                                                                   \
  P(Method, TimeZone, GetUtcOffset, GetUtcOffset, Handle, &TimeZone::UtcOffset, Handle)        \
  P(Method, TimeZone, IsDaylightSavingTime, IsDaylightSavingTime, uint8_t,                     \
    &TimeZone::IsDaylightSavingTime, Handle)                                                   \
  P(Static, TimeZone, IsDaylightSavingTimeTD, IsDaylightSavingTime, uint8_t, IsWithin, Handle, \
    Handle)                                                                                    \
  P(Method, TimeZone, ToUniversalTime, ToUniversalTime, Handle, &TimeZone::ToUniversalTime,    \
    Handle)                                                                                    \
  P(Method, TimeZone, ToLocalTime, ToLocalTime, Handle, &TimeZone::ToLocalTime, Handle)
KORVO_CLASS(TimeZone, KORVO_TIME_ZONE_FUNCTIONS)

template <>
const Members& MembersOf<DaylightPeriod>() {
  // Built on the first call and kept until the program ends, so the returned reference stays
  // valid.
  static const Members members = {Property("Start", &DaylightPeriod::start),
                                  Property("End", &DaylightPeriod::end),
                                  Property("Delta", &DaylightPeriod::delta)};
  return members;
}

}  // namespace korvo::interface
