#include "interface/shims/time_zone.h"

#include "interface/export.h"

namespace korvo::interface {

template <>
const Members& MembersOf<LocalTimeZone>() {
  static const Members members = {Property("StandardName", &LocalTimeZone::StandardName),
                                  Property("DaylightName", &LocalTimeZone::DaylightName)};
  return members;
}

template <>
const Members& MembersOf<DaylightPeriod>() {
  static const Members members = {Property("Start", &DaylightPeriod::start),
                                  Property("End", &DaylightPeriod::end),
                                  Property("Delta", &DaylightPeriod::delta)};
  return members;
}

KORVO_EXPORT Handle TimeZone_get_CurrentTimeZone(ErrorSlot error) {
  return Call(error, [] { return LocalTimeZone::Current(); });
}

KORVO_EXPORT char* TimeZone_get_StandardName(Handle zone, ErrorSlot error) {
  return Call(error, [&] { return ResolveObject<LocalTimeZone>(zone)->StandardName(); });
}

KORVO_EXPORT char* TimeZone_get_DaylightName(Handle zone, ErrorSlot error) {
  return Call(error, [&] { return ResolveObject<LocalTimeZone>(zone)->DaylightName(); });
}

KORVO_EXPORT Handle TimeZone_GetDaylightChanges(Handle zone, int32_t year, ErrorSlot error) {
  return Call(error, [&] { return ResolveObject<LocalTimeZone>(zone)->PeriodOf(year); });
}

KORVO_EXPORT uint8_t TimeZone_IsDaylightSavingTimeTD(Handle date, Handle period, ErrorSlot error) {
  return Call(error, [&] {
    const auto time = Resolve<DateTime>(date);
    const auto daylight = ResolveOptional<DaylightPeriod>(period);
    return daylight && daylight->Contains(time);
  });
}

// What a zone tells of a date and time.
#define KORVO_OF_ZONE(name, Result, Function)                                      \
  KORVO_EXPORT Result TimeZone_##name(Handle zone, Handle date, ErrorSlot error) { \
    return Call(error, [&] {                                                       \
      const auto time = Resolve<DateTime>(date);                                   \
      return ResolveObject<LocalTimeZone>(zone)->Function(time);                   \
    });                                                                            \
  }
KORVO_OF_ZONE(GetUtcOffset, Handle, UtcOffset)
KORVO_OF_ZONE(IsDaylightSavingTime, uint8_t, IsDaylightSavingTime)
KORVO_OF_ZONE(ToUniversalTime, Handle, ToUniversalTime)
KORVO_OF_ZONE(ToLocalTime, Handle, ToLocalTime)

}  // namespace korvo::interface
