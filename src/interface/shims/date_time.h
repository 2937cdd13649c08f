#pragma once

#include "interface/object.h"
#include "interface/shims/time_span.h"
#include "values/date_time.h"

namespace korvo::interface {

using values::DateTime;

template <>
const Members& MembersOf<DateTime>();

}  // namespace korvo::interface
