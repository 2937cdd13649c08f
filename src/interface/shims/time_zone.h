/*
 * Names the local time zone type for the interface and declares its member list and that of
 * DaylightPeriod.
 */
#pragma once

#include "interface/object.h"
#include "interface/shims/date_time.h"
#include "values/time_zone.h"

namespace korvo::interface {

using values::DaylightPeriod;
using TimeZone = values::LocalTimeZone;

template <>
const Members& MembersOf<TimeZone>();
template <>
const Members& MembersOf<DaylightPeriod>();

}  // namespace korvo::interface
