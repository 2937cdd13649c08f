#pragma once

#include "interface/object.h"
#include "values/regex.h"

namespace korvo::interface {

using values::Regex;
using values::RegexCapture;
using values::RegexGroup;
using values::RegexMatch;
using values::RegexMatches;

template <>
const Members& MembersOf<Regex>();
template <>
const Members& MembersOf<RegexMatch>();
template <>
const Members& MembersOf<RegexMatches>();
template <>
const Members& MembersOf<RegexGroup>();
template <>
const Members& MembersOf<RegexCapture>();

// The groups of a match, by their numbers, and what one of them took, in order.
struct RegexGroups {
  RegexMatch match;
};
template <>
const Members& MembersOf<RegexGroups>();
struct RegexCaptures {
  std::vector<RegexCapture> captures;
};
template <>
const Members& MembersOf<RegexCaptures>();

// Tells what to put in a match's place. Nothing makes one yet.
struct MatchEvaluator {};
template <>
const Members& MembersOf<MatchEvaluator>();

}  // namespace korvo::interface
