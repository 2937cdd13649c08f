#pragma once

#include "interface/object.h"
#include "interface/shims/date_time.h"
#include "values/time_zone.h"

namespace korvo::interface {

using values::DaylightPeriod;
using values::LocalTimeZone;

template <>
const Members& MembersOf<LocalTimeZone>();
template <>
const Members& MembersOf<DaylightPeriod>();

}  // namespace korvo::interface
