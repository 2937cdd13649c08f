/*
 * Declares the member tables of cultures and their formats as specialisations, which C++ requires
 * to be declared before a use that would instantiate the general template.
 */
#pragma once

#include "interface/object.h"
#include "values/culture.h"

namespace korvo::interface {

using values::Culture;
using values::CultureInfo;

template <>
const Members& MembersOf<CultureInfo>();
template <>
const Members& MembersOf<std::vector<Culture>>();
template <>
const Members& MembersOf<values::CompareInfo>();
template <>
const Members& MembersOf<values::TextInfo>();
template <>
const Members& MembersOf<values::NumberFormat>();
template <>
const Members& MembersOf<values::DateTimeFormat>();

}  // namespace korvo::interface
