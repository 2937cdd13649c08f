/*
 * Puts regular expressions within reach of callers that know only C types and handles. The list of
 * functions near the end pairs an outside name with a small function here, and KORVO_CLASS turns
 * that list into exports. The functions come in two layers: those that take a Regex do the work,
 * and those that take a pattern fetch the Regex and hand it to the first layer. Results such as
 * matches and groups have no exports of their own; callers reach their parts by name through the
 * MembersOf tables.
 */
#include "interface/shims/regex.h"

#include "common/numbers.h"
#include "interface/shims/functions.h"
#include "interface/shims/time_span.h"

namespace korvo::interface {
namespace {

using values::SharedRegex;
using values::SharedText;
using Evaluator = std::shared_ptr<MatchEvaluator>;

// Copies the text into constant storage with shared ownership, so a result that keeps the pointer
// does not depend on the caller's reference. Two calls with the same input make two copies.
SharedText Share(const Text& text) { return std::make_shared<const Text>(text); }

// What is done with an expression that the caller made: first in the functions below.
bool IsMatch(const Regex& regex, const Text& input) { return regex.Match(Share(input)).Success(); }
// It has a name of its own instead of being an overload of IsMatch, because the templates below
// take a function as an auto argument, and an overloaded name could not be deduced there. The same
// goes for the other variants.
bool IsMatchFrom(const Regex& regex, const Text& input, int32_t start) {
  return regex.Match(Share(input), start).Success();
}

RegexMatch Match(const Regex& regex, const Text& input) { return regex.Match(Share(input)); }
RegexMatch MatchFrom(const Regex& regex, const Text& input, int32_t start) {
  return regex.Match(Share(input), start);
}
// The second number is a length and not an end: begin 2 with length 3 means the characters at 2, 3
// and 4. Neither number is checked here; both go on as they came.
RegexMatch MatchWithin(const Regex& regex, const Text& input, int32_t begin, int32_t length) {
  return regex.MatchWithin(Share(input), begin, length);
}

// An empty start is not the same as 0: StartOf is asked in both cases, but can tell that no start
// was given and choose one for this expression. The result shares ownership of the Regex and of
// the text, so it outlives the caller's handle. For shared_from_this the Regex must already belong
// to a shared_ptr; a Regex on the stack would make it throw.
RegexMatches MatchesFrom(const Regex& regex, const Text& input, std::optional<int32_t> start) {
  return {regex.shared_from_this(), Share(input), regex.StartOf(input, start)};
}
// Takes just the expression and the input, which is the shape that Of, OfOptions and OfTimeout
// call.
RegexMatches Matches(const Regex& regex, const Text& input) {
  return MatchesFrom(regex, input, std::nullopt);
}
// Takes a plain number, as the list of functions passes one. A caller's 0 thus stays a given start
// of 0 and is not read as a missing one.
RegexMatches MatchesFromStart(const Regex& regex, const Text& input, int32_t start) {
  return MatchesFrom(regex, input, start);
}

Text Replace(const Regex& regex, const Text& input, const Text& replacement) {
  return regex.Replace(Share(input), replacement);
}
Text ReplaceSome(const Regex& regex, const Text& input, const Text& replacement, int32_t count) {
  return regex.Replace(Share(input), replacement, count);
}
// The count comes before the start, here as in SplitSomeFrom. Both are int32_t, so the compiler
// would not notice if they were swapped.
Text ReplaceSomeFrom(const Regex& regex, const Text& input, const Text& replacement, int32_t count,
                     int32_t start) {
  return regex.Replace(Share(input), replacement, count, start);
}

std::vector<Text> Split(const Regex& regex, const Text& input) { return regex.Split(Share(input)); }
std::vector<Text> SplitSome(const Regex& regex, const Text& input, int32_t count) {
  return regex.Split(Share(input), count);
}
std::vector<Text> SplitSomeFrom(const Regex& regex, const Text& input, int32_t count,
                                int32_t start) {
  return regex.Split(Share(input), count, start);
}

// The same with a pattern, which may come with options and a time-out.
template <auto function>
auto Of(const Text& input, const Text& pattern) {
  // What Get returns lives until the end of this statement, hence through the whole call. A result
  // that needs the expression for longer has to hold it itself, as MatchesFrom does.
  return function(*Regex::Get(pattern), input);
}
// Callers give the input first and the pattern second, while Get wants the pattern and the
// function wants the expression first. OfOptions<IsMatch>(input, pattern, options) therefore ends
// as IsMatch(expression, input).
template <auto function>
auto OfOptions(const Text& input, const Text& pattern, int32_t options) {
  return function(*Regex::Get(pattern, options), input);
}
// The time-out arrives as a TimeSpan and goes on as its bare number of ticks. Get runs before the
// function is entered, so if it throws, the input has not been copied yet.
template <auto function>
auto OfTimeout(const Text& input, const Text& pattern, int32_t options, TimeSpan timeout) {
  return function(*Regex::Get(pattern, options, timeout.ticks), input);
}
// Written out instead of using Of, since the templates pass on an input and nothing else, and
// Replace needs the replacement too.
Text ReplaceOf(const Text& input, const Text& pattern, const Text& replacement) {
  return Replace(*Regex::Get(pattern), input, replacement);
}
// The options stand last, behind the replacement, although they belong to the pattern; the order
// follows the row ReplaceIPRO in the list.
Text ReplaceOfOptions(const Text& input, const Text& pattern, const Text& replacement,
                      int32_t options) {
  return Replace(*Regex::Get(pattern, options), input, replacement);
}
Text ReplaceOfTimeout(const Text& input, const Text& pattern, const Text& replacement,
                      int32_t options, TimeSpan timeout) {
  return Replace(*Regex::Get(pattern, options, timeout.ticks), input, replacement);
}

// There are no evaluators: what is left to do is to tell what else is wrong first.
[[noreturn]] void RefuseEvaluator() {
  // Thrown whatever evaluator arrives: the functions below leave that parameter unnamed and do not
  // look at it.
  throw ArgumentNullException("ArgumentNull_Generic Arg_ParamName_Name, evaluator");
}
// No return is needed after the call, because RefuseEvaluator is marked [[noreturn]]. Without that
// mark these functions would seem to run off their end without a Text.
Text Evaluate(const Regex&, const Text&, const Evaluator&) { RefuseEvaluator(); }
Text EvaluateSome(const Regex&, const Text&, const Evaluator&, int32_t) { RefuseEvaluator(); }
Text EvaluateSomeFrom(const Regex&, const Text&, const Evaluator&, int32_t, int32_t) {
  RefuseEvaluator();
}
Text EvaluateOf(const Text&, const Text& pattern, const Evaluator&) {
  // The result is dropped on purpose: Get is called for the exception it throws on a pattern it
  // refuses, which must come before the one about the evaluator.
  Regex::Get(pattern);
  RefuseEvaluator();
}
Text EvaluateOfOptions(const Text&, const Text& pattern, const Evaluator&, int32_t options) {
  // The options take part as well, so an error in them is also told before the missing evaluator.
  Regex::Get(pattern, options);
  RefuseEvaluator();
}
Text EvaluateOfTimeout(const Text&, const Text& pattern, const Evaluator&, int32_t options,
                       TimeSpan timeout) {
  // Here the ticks of the time-out go along, so that all three arguments of Get can be refused
  // first.
  Regex::Get(pattern, options, timeout.ticks);
  RefuseEvaluator();
}

// Builds the table entry for a type with a field called index. Matches, groups and captures share
// it, so the outside name is spelled in one place.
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
// Used for matches and groups; the table of captures has no such entry.
template <typename T>
Member Success() {
  return Property("Success", [](const T& group) { return group.Success(); });
}
// Copies the captures into a RegexCaptures of its own, so the list stays valid when the match or
// group it came from is gone.
template <typename T>
Member Captures() {
  return Property("Captures", [](const T& group) { return RegexCaptures{group.captures}; });
}

}  // namespace

// A row gives the kind of function, the class, the outside name, the member's name, the C return
// type, the function that does the work and the C types of its arguments. The third column tells
// apart what shares the fourth: MatchI and MatchIS are both Match. Do not put a // comment between
// the rows: the backslashes join the lines first, so it would swallow all rows after it.
#define KORVO_REGEX_FUNCTIONS(P)                                                                   \
  P(Getter, Regex, Options, int32_t, &Regex::Options)                                              \
  P(Getter, Regex, RightToLeft, uint8_t, &Regex::IsRightToLeft)                                    \
  P(Getter, Regex, MatchTimeout, Handle,                                                           \
    [](const Regex& regex) { return TimeSpan{regex.Timeout()}; })                                  \
  P(StaticProperty, Regex, CacheSize, int32_t, &Regex::CacheSize, &Regex::SetCacheSize)            \
  P(Static, Regex, Escape, Escape, char*, &Regex::Escape, const char*)                             \
  P(Static, Regex, Unescape, Unescape, char*, &Regex::Unescape, const char*)                       \
  P(Method, Regex, ToString, ToString, char*, &Regex::Pattern)                                     \
  P(Method, Regex, GetGroupNames, GetGroupNames, IntPtrArray, &Regex::GroupNames)                  \
  P(Method, Regex, GroupNameFromNumber, GroupNameFromNumber, char*, &Regex::GroupName, int32_t)    \
  P(Method, Regex, GroupNumberFromName, GroupNumberFromName, int32_t, &Regex::GroupNumber,         \
    const char*)                                                                                   \
  P(Method, Regex, IsMatchI, IsMatch, uint8_t, IsMatch, const char*)                               \
  P(Method, Regex, IsMatchIS, IsMatch, uint8_t, IsMatchFrom, const char*, int32_t)                 \
  P(Static, Regex, IsMatchIP, IsMatch, uint8_t, Of<IsMatch>, const char*, const char*)             \
  P(Static, Regex, IsMatchIPO, IsMatch, uint8_t, OfOptions<IsMatch>, const char*, const char*,     \
    int32_t)                                                                                       \
  P(Static, Regex, IsMatch, IsMatch, uint8_t, OfTimeout<IsMatch>, const char*, const char*,        \
    int32_t, Handle)                                                                               \
  P(Method, Regex, MatchI, Match, Handle, Match, const char*)                                      \
  P(Method, Regex, MatchIS, Match, Handle, MatchFrom, const char*, int32_t)                        \
  P(Method, Regex, MatchIBL, Match, Handle, MatchWithin, const char*, int32_t, int32_t)            \
  P(AfterHandle, Regex, MatchIP, Match, Handle, Of<Match>, const char*, const char*)               \
  P(Static, Regex, Match, Match, Handle, OfOptions<Match>, const char*, const char*, int32_t)      \
  P(AfterHandle, Regex, MatchIPOM, Match, Handle, OfTimeout<Match>, const char*, const char*,      \
    int32_t, Handle)                                                                               \
  P(Method, Regex, MatchesI, Matches, Handle, Matches, const char*)                                \
  P(Method, Regex, MatchesIS, Matches, Handle, MatchesFromStart, const char*, int32_t)             \
  P(AfterHandle, Regex, MatchesIP, Matches, Handle, Of<Matches>, const char*, const char*)         \
  P(AfterHandle, Regex, Matches, Matches, Handle, OfOptions<Matches>, const char*, const char*,    \
    int32_t)                                                                                       \
  P(AfterHandle, Regex, MatchesIPOM, Matches, Handle, OfTimeout<Matches>, const char*,             \
    const char*, int32_t, Handle)                                                                  \
  P(Method, Regex, ReplaceIR, Replace, char*, Replace, const char*, const char*)                   \
  P(Method, Regex, ReplaceIRC, Replace, char*, ReplaceSome, const char*, const char*, int32_t)     \
  P(Method, Regex, ReplaceIRCS, Replace, char*, ReplaceSomeFrom, const char*, const char*,         \
    int32_t, int32_t)                                                                              \
  P(Static, Regex, Replace, Replace, char*, ReplaceOf, const char*, const char*, const char*)      \
  P(Static, Regex, ReplaceIPRO, Replace, char*, ReplaceOfOptions, const char*, const char*,        \
    const char*, int32_t)                                                                          \
  P(Static, Regex, ReplaceIPROM, Replace, char*, ReplaceOfTimeout, const char*, const char*,       \
    const char*, int32_t, Handle)                                                                  \
  P(Method, Regex, ReplaceIE, Replace, char*, Evaluate, const char*, Handle)                       \
  P(Method, Regex, ReplaceIEC, Replace, char*, EvaluateSome, const char*, Handle, int32_t)         \
  P(Method, Regex, ReplaceIECS, Replace, char*, EvaluateSomeFrom, const char*, Handle, int32_t,    \
    int32_t)                                                                                       \
  P(AfterHandle, Regex, ReplaceIPE, Replace, char*, EvaluateOf, const char*, const char*, Handle)  \
  P(AfterHandle, Regex, ReplaceIPEO, Replace, char*, EvaluateOfOptions, const char*, const char*,  \
    Handle, int32_t)                                                                               \
  P(AfterHandle, Regex, ReplaceIPEOM, Replace, char*, EvaluateOfTimeout, const char*, const char*, \
    Handle, int32_t, Handle)                                                                       \
  P(Method, Regex, SplitI, Split, IntPtrArray, Split, const char*)                                 \
  P(Method, Regex, SplitIC, Split, IntPtrArray, SplitSome, const char*, int32_t)                   \
  P(Method, Regex, SplitICS, Split, IntPtrArray, SplitSomeFrom, const char*, int32_t, int32_t)     \
  P(Static, Regex, Split, Split, IntPtrArray, Of<Split>, const char*, const char*)                 \
  P(Static, Regex, SplitIPO, Split, IntPtrArray, OfOptions<Split>, const char*, const char*,       \
    int32_t)                                                                                       \
  P(Static, Regex, SplitIPOM, Split, IntPtrArray, OfTimeout<Split>, const char*, const char*,      \
    int32_t, Handle)
// Stands outside the unnamed namespace, since exports need external linkage, and after the
// functions that the rows name.
KORVO_CLASS(Regex, KORVO_REGEX_FUNCTIONS)

template <>
const Members& MembersOf<RegexMatch>() {
  // Built on the first call and kept until the program ends, so the returned reference stays
  // valid; C++ makes sure that threads calling at once build it a single time. Groups wraps a copy
  // of the match, which is why the groups can outlast it.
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
  // An element is fetched by calling get_Item with its number, the name that .NET gives to the
  // reader of an indexer.
  static const Members members = {Property("Count", &RegexMatches::Count),
                                  Method("get_Item", &RegexMatches::Item)};
  return members;
}

template <>
const Members& MembersOf<RegexGroup>() {
  // What a match offers, less Groups and NextMatch, which belong to the match as a whole.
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
  // The number for get_Item goes to match.Group and does not index the vector here, so the match
  // decides what a number without a group yields. Count is cast because size() is unsigned and
  // wider than the int32_t that callers get.
  static const Members members = {
      Property("Count",
               [](const RegexGroups& g) { return static_cast<int32_t>(g.match.groups.size()); }),
      Method("get_Item",
             [](const RegexGroups& g, int32_t number) { return g.match.Group(number); })};
  return members;
}

template <>
const Members& MembersOf<RegexCaptures>() {
  // Unlike with groups, the number here is a place in the vector, looked up through At.
  static const Members members = {
      Property("Count",
               [](const RegexCaptures& c) { return static_cast<int32_t>(c.captures.size()); }),
      Method("get_Item", [](const RegexCaptures& c, int32_t i) { return At(c.captures, i); })};
  return members;
}

template <>
const Members& MembersOf<MatchEvaluator>() {
  // Empty, yet needed: the header declares this specialization, and code that uses it would not
  // link without a definition.
  static const Members members;
  return members;
}

// The pattern is converted inside the lambda, so that an exception from the conversion is thrown
// within Call, like one from Create. This makes an expression with Create, where the functions
// that take a pattern use Get.
KORVO_EXPORT Handle Regex_CreateRegexP(const char* pattern, ErrorSlot error) {
  return Call(error, [&] { return Regex::Create(PtrToString(pattern)); });
}

KORVO_EXPORT Handle Regex_CreateRegexPO(const char* pattern, int32_t options, ErrorSlot error) {
  return Call(error, [&] { return Regex::Create(PtrToString(pattern), options); });
}

}  // namespace korvo::interface
