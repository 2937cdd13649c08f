/*
 * Declares the specialization that supplies the member list of TimeSpan.
 */
#pragma once

#include "interface/object.h"
#include "values/time_span.h"

namespace korvo::interface {

using values::TimeSpan;

template <>
const Members& MembersOf<TimeSpan>();

}  // namespace korvo::interface
