#include "interface/shims/regex.h"

#include "common/numbers.h"
#include "interface/export.h"
#include "interface/shims/time_span.h"

namespace korvo::interface {
namespace {

using values::SharedRegex;
using values::SharedText;

SharedText Input(const char* text) { return std::make_shared<const Text>(PtrToString(text)); }

SharedRegex Pattern(const char* pattern, int32_t options = 0) {
  return Regex::Get(PtrToString(pattern), options);
}
SharedRegex Pattern(const char* pattern, int32_t options, Handle timeout) {
  return Regex::Get(PtrToString(pattern), options, Resolve<TimeSpan>(timeout).ticks);
}

bool IsMatch(const SharedRegex& regex, const char* input, std::optional<int32_t> start = {}) {
  return regex->Match(Input(input), start).Success();
}

RegexMatches AllMatches(const SharedRegex& regex, const char* input,
                        std::optional<int32_t> start = {}) {
  const SharedText text = Input(input);
  return {regex, text, regex->StartOf(*text, start)};
}

Text Replace(const SharedRegex& regex, const char* input, const char* replacement,
             int32_t count = -1, std::optional<int32_t> start = {}) {
  return regex->Replace(Input(input), PtrToString(replacement), count, start);
}

IntPtrArray Split(const SharedRegex& regex, const char* input, int32_t count = 0,
                  std::optional<int32_t> start = {}) {
  return GetIntPtrArray(regex->Split(Input(input), count, start));
}

// Some functions take a regular expression that has no part in what they do.
void ResolveUnused(Handle regex) { ResolveOptional<Regex>(regex); }

// There are no evaluators: what is left to do is to tell what is wrong first.
template <typename Expression>
char* ReplaceByEvaluator(Handle evaluator, ErrorSlot error, Expression&& expression) {
  return Call(error, [&]() -> char* {
    ResolveOptional<MatchEvaluator>(evaluator);
    expression();
    throw ArgumentNullException("ArgumentNull_Generic Arg_ParamName_Name, evaluator");
  });
}

template <typename T>
Member Index() {
  return Property("Index", [](const T& capture) { return capture.index; });
}
template <typename T>
Member Length() {
  return Property("Length", [](const T& capture) { return capture.length; });
}
template <typename T>
Member Value() {
  return Property("Value", [](const T& capture) { return capture.Value(); });
}
template <typename T>
Member Success() {
  return Property("Success", [](const T& group) { return group.Success(); });
}
template <typename T>
Member Captures() {
  return Property("Captures", [](const T& group) { return RegexCaptures{group.captures}; });
}

}  // namespace

template <>
const Members& MembersOf<Regex>() {
  static const Members members = {Property("Options", &Regex::Options),
                                  Property("RightToLeft", &Regex::IsRightToLeft),
                                  Method("ToString", &Regex::Pattern)};
  return members;
}

template <>
const Members& MembersOf<RegexMatch>() {
  static const Members members = {
      Success<RegexMatch>(),
      Index<RegexMatch>(),
      Length<RegexMatch>(),
      Value<RegexMatch>(),
      Captures<RegexMatch>(),
      Property("Groups", [](const RegexMatch& match) { return RegexGroups{match}; }),
      Method("NextMatch", &RegexMatch::NextMatch)};
  return members;
}

template <>
const Members& MembersOf<RegexMatches>() {
  static const Members members = {Property("Count", &RegexMatches::Count),
                                  Method("get_Item", &RegexMatches::Item)};
  return members;
}

template <>
const Members& MembersOf<RegexGroup>() {
  static const Members members = {Success<RegexGroup>(), Index<RegexGroup>(), Length<RegexGroup>(),
                                  Value<RegexGroup>(), Captures<RegexGroup>()};
  return members;
}

template <>
const Members& MembersOf<RegexCapture>() {
  static const Members members = {Index<RegexCapture>(), Length<RegexCapture>(),
                                  Value<RegexCapture>()};
  return members;
}

template <>
const Members& MembersOf<RegexGroups>() {
  static const Members members = {
      Property("Count",
               [](const RegexGroups& g) { return static_cast<int32_t>(g.match.groups.size()); }),
      Method("get_Item",
             [](const RegexGroups& g, int32_t number) { return g.match.Group(number); })};
  return members;
}

template <>
const Members& MembersOf<RegexCaptures>() {
  static const Members members = {
      Property("Count",
               [](const RegexCaptures& c) { return static_cast<int32_t>(c.captures.size()); }),
      Method("get_Item", [](const RegexCaptures& c, int32_t i) { return At(c.captures, i); })};
  return members;
}

template <>
const Members& MembersOf<MatchEvaluator>() {
  static const Members members;
  return members;
}

KORVO_EXPORT Handle Regex_CreateRegexP(const char* pattern, ErrorSlot error) {
  return Call(error, [&] { return Regex::Create(PtrToString(pattern)); });
}

KORVO_EXPORT Handle Regex_CreateRegexPO(const char* pattern, int32_t options, ErrorSlot error) {
  return Call(error, [&] { return Regex::Create(PtrToString(pattern), options); });
}

KORVO_EXPORT char* Regex_Escape(const char* text, ErrorSlot error) {
  return Call(error, [&] { return Regex::Escape(PtrToString(text)); });
}

KORVO_EXPORT char* Regex_Unescape(const char* text, ErrorSlot error) {
  return Call(error, [&] { return Regex::Unescape(PtrToString(text)); });
}

KORVO_EXPORT int32_t Regex_get_CacheSize(ErrorSlot error) {
  return Call(error, [] { return Regex::CacheSize(); });
}

KORVO_EXPORT void Regex_set_CacheSize(int32_t size, ErrorSlot error) {
  Call(error, [&] { Regex::SetCacheSize(size); });
}

KORVO_EXPORT int32_t Regex_get_Options(Handle regex, ErrorSlot error) {
  return Call(error, [&] { return ResolveObject<Regex>(regex)->Options(); });
}

KORVO_EXPORT Handle Regex_get_MatchTimeout(Handle regex, ErrorSlot error) {
  return Call(error, [&] { return TimeSpan{ResolveObject<Regex>(regex)->Timeout()}; });
}

KORVO_EXPORT uint8_t Regex_get_RightToLeft(Handle regex, ErrorSlot error) {
  return Call(error, [&] { return ResolveObject<Regex>(regex)->IsRightToLeft(); });
}

KORVO_EXPORT char* Regex_ToString(Handle regex, ErrorSlot error) {
  return Call(error, [&] { return ResolveObject<Regex>(regex)->Pattern(); });
}

KORVO_EXPORT char* Regex_GroupNameFromNumber(Handle regex, int32_t number, ErrorSlot error) {
  return Call(error, [&] { return ResolveObject<Regex>(regex)->GroupName(number); });
}

KORVO_EXPORT int32_t Regex_GroupNumberFromName(Handle regex, const char* name, ErrorSlot error) {
  return Call(error, [&] { return ResolveObject<Regex>(regex)->GroupNumber(PtrToString(name)); });
}

KORVO_EXPORT IntPtrArray Regex_GetGroupNames(Handle regex, ErrorSlot error) {
  return Call(error, [&] { return GetIntPtrArray(ResolveObject<Regex>(regex)->GroupNames()); });
}

// Whether there is a match.

KORVO_EXPORT uint8_t Regex_IsMatch(const char* input, const char* pattern, int32_t options,
                                   Handle timeout, ErrorSlot error) {
  return Call(error, [&] { return IsMatch(Pattern(pattern, options, timeout), input); });
}

KORVO_EXPORT uint8_t Regex_IsMatchIP(const char* input, const char* pattern, ErrorSlot error) {
  return Call(error, [&] { return IsMatch(Pattern(pattern), input); });
}

KORVO_EXPORT uint8_t Regex_IsMatchIPO(const char* input, const char* pattern, int32_t options,
                                      ErrorSlot error) {
  return Call(error, [&] { return IsMatch(Pattern(pattern, options), input); });
}

KORVO_EXPORT uint8_t Regex_IsMatchI(Handle regex, const char* input, ErrorSlot error) {
  return Call(error, [&] { return IsMatch(ResolveObject<Regex>(regex), input); });
}

KORVO_EXPORT uint8_t Regex_IsMatchIS(Handle regex, const char* input, int32_t start,
                                     ErrorSlot error) {
  return Call(error, [&] { return IsMatch(ResolveObject<Regex>(regex), input, start); });
}

// The first match.

KORVO_EXPORT Handle Regex_Match(const char* input, const char* pattern, int32_t options,
                                ErrorSlot error) {
  return Call(error, [&] { return Pattern(pattern, options)->Match(Input(input)); });
}

KORVO_EXPORT Handle Regex_MatchIP(Handle regex, const char* input, const char* pattern,
                                  ErrorSlot error) {
  return Call(error, [&] {
    ResolveUnused(regex);
    return Pattern(pattern)->Match(Input(input));
  });
}

KORVO_EXPORT Handle Regex_MatchIPOM(Handle regex, const char* input, const char* pattern,
                                    int32_t options, Handle timeout, ErrorSlot error) {
  return Call(error, [&] {
    ResolveUnused(regex);
    return Pattern(pattern, options, timeout)->Match(Input(input));
  });
}

KORVO_EXPORT Handle Regex_MatchI(Handle regex, const char* input, ErrorSlot error) {
  return Call(error, [&] { return ResolveObject<Regex>(regex)->Match(Input(input)); });
}

KORVO_EXPORT Handle Regex_MatchIS(Handle regex, const char* input, int32_t start, ErrorSlot error) {
  return Call(error, [&] { return ResolveObject<Regex>(regex)->Match(Input(input), start); });
}

KORVO_EXPORT Handle Regex_MatchIBL(Handle regex, const char* input, int32_t begin, int32_t length,
                                   ErrorSlot error) {
  return Call(
      error, [&] { return ResolveObject<Regex>(regex)->MatchWithin(Input(input), begin, length); });
}

// All matches.

KORVO_EXPORT Handle Regex_Matches(Handle regex, const char* input, const char* pattern,
                                  int32_t options, ErrorSlot error) {
  return Call(error, [&] {
    ResolveUnused(regex);
    return AllMatches(Pattern(pattern, options), input);
  });
}

KORVO_EXPORT Handle Regex_MatchesIP(Handle regex, const char* input, const char* pattern,
                                    ErrorSlot error) {
  return Call(error, [&] {
    ResolveUnused(regex);
    return AllMatches(Pattern(pattern), input);
  });
}

KORVO_EXPORT Handle Regex_MatchesIPOM(Handle regex, const char* input, const char* pattern,
                                      int32_t options, Handle timeout, ErrorSlot error) {
  return Call(error, [&] {
    ResolveUnused(regex);
    return AllMatches(Pattern(pattern, options, timeout), input);
  });
}

KORVO_EXPORT Handle Regex_MatchesI(Handle regex, const char* input, ErrorSlot error) {
  return Call(error, [&] { return AllMatches(ResolveObject<Regex>(regex), input); });
}

KORVO_EXPORT Handle Regex_MatchesIS(Handle regex, const char* input, int32_t start,
                                    ErrorSlot error) {
  return Call(error, [&] { return AllMatches(ResolveObject<Regex>(regex), input, start); });
}

KORVO_EXPORT char* Regex_Replace(const char* input, const char* pattern, const char* replacement,
                                 ErrorSlot error) {
  return Call(error, [&] { return Replace(Pattern(pattern), input, replacement); });
}

KORVO_EXPORT char* Regex_ReplaceIPRO(const char* input, const char* pattern,
                                     const char* replacement, int32_t options, ErrorSlot error) {
  return Call(error, [&] { return Replace(Pattern(pattern, options), input, replacement); });
}

KORVO_EXPORT char* Regex_ReplaceIPROM(const char* input, const char* pattern,
                                      const char* replacement, int32_t options, Handle timeout,
                                      ErrorSlot error) {
  return Call(error,
              [&] { return Replace(Pattern(pattern, options, timeout), input, replacement); });
}

KORVO_EXPORT char* Regex_ReplaceIR(Handle regex, const char* input, const char* replacement,
                                   ErrorSlot error) {
  return Call(error, [&] { return Replace(ResolveObject<Regex>(regex), input, replacement); });
}

KORVO_EXPORT char* Regex_ReplaceIRC(Handle regex, const char* input, const char* replacement,
                                    int32_t count, ErrorSlot error) {
  return Call(error,
              [&] { return Replace(ResolveObject<Regex>(regex), input, replacement, count); });
}

KORVO_EXPORT char* Regex_ReplaceIRCS(Handle regex, const char* input, const char* replacement,
                                     int32_t count, int32_t start, ErrorSlot error) {
  return Call(error, [&] {
    return Replace(ResolveObject<Regex>(regex), input, replacement, count, start);
  });
}

KORVO_EXPORT char* Regex_ReplaceIPE(Handle regex, const char*, const char* pattern,
                                    Handle evaluator, ErrorSlot error) {
  return ReplaceByEvaluator(evaluator, error, [&] {
    ResolveUnused(regex);
    Pattern(pattern);
  });
}

KORVO_EXPORT char* Regex_ReplaceIPEO(Handle regex, const char*, const char* pattern,
                                     Handle evaluator, int32_t options, ErrorSlot error) {
  return ReplaceByEvaluator(evaluator, error, [&] {
    ResolveUnused(regex);
    Pattern(pattern, options);
  });
}

KORVO_EXPORT char* Regex_ReplaceIPEOM(Handle regex, const char*, const char* pattern,
                                      Handle evaluator, int32_t options, Handle timeout,
                                      ErrorSlot error) {
  return ReplaceByEvaluator(evaluator, error, [&] {
    ResolveUnused(regex);
    Pattern(pattern, options, timeout);
  });
}

KORVO_EXPORT char* Regex_ReplaceIE(Handle regex, const char*, Handle evaluator, ErrorSlot error) {
  return ReplaceByEvaluator(evaluator, error, [&] { ResolveObject<Regex>(regex); });
}

KORVO_EXPORT char* Regex_ReplaceIEC(Handle regex, const char*, Handle evaluator, int32_t,
                                    ErrorSlot error) {
  return ReplaceByEvaluator(evaluator, error, [&] { ResolveObject<Regex>(regex); });
}

KORVO_EXPORT char* Regex_ReplaceIECS(Handle regex, const char*, Handle evaluator, int32_t, int32_t,
                                     ErrorSlot error) {
  return ReplaceByEvaluator(evaluator, error, [&] { ResolveObject<Regex>(regex); });
}

KORVO_EXPORT IntPtrArray Regex_Split(const char* input, const char* pattern, ErrorSlot error) {
  return Call(error, [&] { return Split(Pattern(pattern), input); });
}

KORVO_EXPORT IntPtrArray Regex_SplitIPO(const char* input, const char* pattern, int32_t options,
                                        ErrorSlot error) {
  return Call(error, [&] { return Split(Pattern(pattern, options), input); });
}

KORVO_EXPORT IntPtrArray Regex_SplitIPOM(const char* input, const char* pattern, int32_t options,
                                         Handle timeout, ErrorSlot error) {
  return Call(error, [&] { return Split(Pattern(pattern, options, timeout), input); });
}

KORVO_EXPORT IntPtrArray Regex_SplitI(Handle regex, const char* input, ErrorSlot error) {
  return Call(error, [&] { return Split(ResolveObject<Regex>(regex), input); });
}

KORVO_EXPORT IntPtrArray Regex_SplitIC(Handle regex, const char* input, int32_t count,
                                       ErrorSlot error) {
  return Call(error, [&] { return Split(ResolveObject<Regex>(regex), input, count); });
}

KORVO_EXPORT IntPtrArray Regex_SplitICS(Handle regex, const char* input, int32_t count,
                                        int32_t start, ErrorSlot error) {
  return Call(error, [&] { return Split(ResolveObject<Regex>(regex), input, count, start); });
}

}  // namespace korvo::interface
