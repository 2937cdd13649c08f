/*
 * Runs compiled patterns over UTF-16 text to find, replace and split, with a shared cache of
 * patterns in front. Searches end in Regex::Find, which first tries ways through the text under a
 * step budget and turns to a Forecast when that runs out. A match carries its regex, input, range
 * and experience, so NextMatch can go on without other state and later searches profit from what
 * earlier ones learned. FindAll gives matches in input order whatever the direction, which Replace
 * and Split rely on to copy the text between them.
 */
#include "values/regex.h"

#include <algorithm>
#include <limits>
#include <list>
#include <mutex>
#include <tuple>

#include "common/errors.h"
#include "values/characters.h"
#include "values/culture.h"

namespace korvo::values {
namespace {

using namespace regex;

constexpr int64_t kLongestTimeout = 21'474'836'460'000;
// So long searches in a text may take by trying. A forecast costs about as much for each unit.
constexpr int64_t kPlainSteps = 100'000, kPlainStepsPerUnit = 32;
// Stored as the steps so far, this makes the budget in Find huge. Half the minimum leaves room, as
// subtracting the full minimum would overflow.
constexpr int64_t kNeverForecast = std::numeric_limits<int64_t>::min() / 2;  // of steps so far

[[noreturn]] void FailFor(const std::string& argument,
                          const std::string& key = "Arg_ArgumentOutOfRangeException") {
  throw ArgumentOutOfRangeException(key + " Arg_ParamName_Name, " + argument);
}

void CheckOptions(int32_t options) {
  constexpr int32_t kWithEcmaScript =
      kEcmaScript | kIgnoreCase | kMultiline | kCompiled | kCultureInvariant;
  const bool isKnown = options >= 0 && options < 2 * kNonBacktracking;
  if (!isKnown || (options & kEcmaScript && options & ~kWithEcmaScript) ||
      (options & kNonBacktracking && options & (kRightToLeft | kEcmaScript))) {
    FailFor("options");
  }
}

void CheckTimeout(int64_t timeout) {
  if (timeout != Regex::kNoTimeout && (timeout < 1 || timeout > kLongestTimeout)) {
    FailFor("matchTimeout");
  }
}

// The name is part of the cache key, because a pattern compiled under a Turkish culture treats the
// letter i differently. Culture-invariant patterns get an empty name and so share their entries
// across cultures.
Text CultureOf(int32_t options) {
  return options & kCultureInvariant ? Text() : CultureInfo::Current()->Name();
}

bool IsTurkish(const Text& culture) {
  const Text language = culture.substr(0, 2);
  return language == u"tr" || language == u"az";
}

// Compiled patterns, the latest first.
struct Cache {
  struct Entry {
    std::tuple<Text, Text, int32_t, int64_t> key;
    SharedRegex regex;
  };
  // Held by callers while they touch `entries` or `size`, and also around Shrink, which takes no
  // lock itself.
  std::mutex mutex;
  std::list<Entry> entries;
  size_t size = 15;

  static Cache& Shared() {
    static Cache cache;
    return cache;
  }
  void Shrink() {
    while (entries.size() > size) entries.pop_back();
  }
};

}  // namespace

// Members are initialized in the order of their declaration: Parse fills `syntax_` before Compile
// reads it, and IsRightToLeft needs `options_`. A construct that conflicts with the
// non-backtracking mode is known only after compiling, so that check comes last.
Regex::Regex(const Text& pattern, int32_t options, int64_t timeout, bool isTurkish)
    : pattern_(pattern),
      options_(options),
      timeout_(timeout),
      syntax_(Parse(pattern, options, isTurkish)),
      program_(Compile(syntax_, IsRightToLeft())) {
  if (options & kNonBacktracking && !program_.slowConstruct.empty()) {
    throw NotSupportedException("NotSupported_NonBacktrackingConflictingExpression, " +
                                program_.slowConstruct);
  }
}

std::shared_ptr<Regex> Regex::Create(const Text& pattern, int32_t options, int64_t timeout) {
  CheckOptions(options);
  CheckTimeout(timeout);
  // The constructor is private and out of reach of std::make_shared. Find calls shared_from_this,
  // so a Regex has to live in a shared_ptr.
  return std::shared_ptr<Regex>(
      new Regex(pattern, options, timeout, IsTurkish(CultureOf(options))));
}

SharedRegex Regex::Get(const Text& pattern, int32_t options, int64_t timeout) {
  CheckOptions(options);
  CheckTimeout(timeout);
  const std::tuple key(pattern, CultureOf(options), options, timeout);
  Cache& cache = Cache::Shared();
  {
    const std::lock_guard lock(cache.mutex);
    const auto found = std::ranges::find(cache.entries, key, &Cache::Entry::key);
    if (found != cache.entries.end()) {
      cache.entries.splice(cache.entries.begin(), cache.entries, found);
      return found->regex;
    }
  }
  // Compiling happens without the lock, so that a slow pattern holds up no other thread. Two
  // threads may compile the same one; both results work, and the surplus entry ages out. If
  // compiling throws, nothing is cached.
  const SharedRegex regex = Create(pattern, options, timeout);
  const std::lock_guard lock(cache.mutex);
  cache.entries.push_front({key, regex});
  // With a cache size of 0 the new entry goes at once, while the returned pointer keeps the regex
  // alive.
  cache.Shrink();
  return regex;
}

int32_t Regex::CacheSize() {
  const std::lock_guard lock(Cache::Shared().mutex);
  return static_cast<int32_t>(Cache::Shared().size);
}

void Regex::SetCacheSize(int32_t size) {
  if (size < 0) FailFor("value");
  const std::lock_guard lock(Cache::Shared().mutex);
  Cache::Shared().size = size;
  Cache::Shared().Shrink();
}

Text Regex::Escape(const Text& text) {
  // The first four special characters match `kLetters` by place, so a tab becomes a backslash and
  // t. The rest keep their own character behind the backslash.
  constexpr TextView kSpecial = u"\t\n\f\r #$()*+.?[\\^{|", kLetters = u"tnfr";
  Text result;
  for (const char16_t c : text) {
    const size_t place = kSpecial.find(c);
    if (place != TextView::npos) result += u'\\';
    result += place < kLetters.size() ? kLetters[place] : c;
  }
  return result;
}

std::vector<Text> Regex::GroupNames() const {
  std::vector<Text> names;
  for (const auto& [number, name] : syntax_.groupNames) names.push_back(name);
  return names;
}

Text Regex::GroupName(int32_t number) const {
  const auto found = syntax_.groupNames.find(number);
  return found == syntax_.groupNames.end() ? Text() : found->second;
}

int32_t Regex::GroupNumber(const Text& name) const {
  if (!syntax_.hasNames) return GroupOfDigits(name);
  const auto found =
      std::ranges::find(syntax_.groupNames, name, [](const auto& g) { return g.second; });
  return found == syntax_.groupNames.end() ? -1 : found->first;
}

int32_t Regex::GroupOfDigits(TextView digits) const {
  int64_t number = digits.empty() ? -1 : 0;
  for (const char16_t c : digits) {
    if (!IsDigit(c)) return -1;
    number = number * 10 + c - u'0';
    // Checked after every digit, so the 64-bit number cannot overflow however long the text is.
    if (number > INT32_MAX) return -1;
  }
  const auto group = static_cast<int32_t>(number);
  return syntax_.groupNames.contains(group) ? group : -1;
}

int32_t Regex::StartOf(const Text& input, std::optional<int32_t> start) const {
  const auto length = static_cast<int32_t>(input.size());
  if (!start) return IsRightToLeft() ? length : 0;
  if (*start < 0 || *start > length) FailFor("startat", "BeginIndexNotNegative");
  return *start;
}

// Trying one way after the other is quickest for nearly all patterns. Where it takes long, in one
// search or in many, the text is worth a forecast.
RegexMatch Regex::Find(const SharedText& input, int32_t begin, int32_t end, int32_t start,
                       RegexExperience experience) const {
  // Matcher and forecast see only this range and count from its start: `begin` is taken off going
  // in and added again to the captures.
  const TextView range = TextView(*input).substr(begin, end - begin);
  Deadline deadline(timeout_);
  Matcher matcher(program_, range, IsRightToLeft(), deadline);
  std::optional<Captures> captures;
  bool isTried = false;
  if (!experience.forecast) {
    // For a first search through 1,000 units the budget is 100,000 + 32 * 1,000 = 132,000 steps.
    // Steps of earlier searches count against it, so a long row of cheap searches can lead to a
    // forecast as well.
    const int64_t mostSteps =
        kPlainSteps + kPlainStepsPerUnit * int64_t{end - begin} - experience.steps;
    captures = matcher.Find(start - begin, mostSteps, nullptr);
    isTried = !matcher.HasGivenUp();
    experience.steps += deadline.Steps();
  }
  if (!isTried && !experience.forecast) {
    experience.forecast = Forecast::Make(syntax_, range, IsRightToLeft(), deadline);
    // When no forecast can be made, the searches after this one get a practically unlimited budget
    // instead of asking for a forecast again.
    if (!experience.forecast) experience.steps = kNeverForecast;
  }
  const Forecast* forecast = experience.forecast.get();
  // An exact forecast names the start and the captures by itself. Any other is handed to the
  // matcher, which then runs with the largest possible step limit.
  if (forecast && forecast->IsExact()) {
    const auto first = forecast->NextStart(start - begin);
    if (first) captures = forecast->MatchAt(*first);
  } else if (!isTried) {
    captures = matcher.Find(start - begin, std::numeric_limits<int64_t>::max(), forecast);
    if (matcher.HasGivenUp()) {
      throw InvalidOperationException("The pattern has too many ways through the text.");
    }
  }
  RegexMatch match;
  if (!captures) return match;
  for (const std::vector<Span>& spans : *captures) {
    RegexGroup group;
    for (const Span span : spans)
      group.captures.push_back({input, begin + span.start, span.length});
    if (group.Success()) static_cast<RegexCapture&>(group) = group.captures.back();
    match.groups.push_back(std::move(group));
  }
  static_cast<RegexGroup&>(match) = match.groups[0];
  // Set only on success, so a match without a `regex` is one from which nothing can go on.
  match.regex = shared_from_this();
  match.begin = begin;
  match.end = end;
  match.experience = std::move(experience);
  return match;
}

RegexMatch Regex::Match(const SharedText& input, std::optional<int32_t> start) const {
  return Find(input, 0, static_cast<int32_t>(input->size()), StartOf(*input, start));
}

RegexMatch Regex::MatchWithin(const SharedText& input, int32_t begin, int32_t length) const {
  const auto size = static_cast<int32_t>(input->size());
  // Added in 64 bits, since `begin` and `length` are not checked yet.
  const int64_t start = int64_t{begin} + (IsRightToLeft() ? length : 0);
  if (start < 0 || start > size) FailFor("startat", "BeginIndexNotNegative");
  if (length < 0 || length > size) FailFor("length", "LengthNotNegative");
  if (begin < 0 || length > size - begin) FailFor("start");
  return Find(input, begin, begin + length, static_cast<int32_t>(start));
}

// An empty match would be found again and again: the search goes on behind the next character.
RegexMatch RegexMatch::NextMatch() const {
  if (!Success()) return *this;
  const bool backward = regex->IsRightToLeft();
  int32_t start = backward ? index : index + length;
  if (length == 0) {
    if (start == (backward ? begin : end)) return {};
    // Going forward, an empty match at 3 is followed by a search from 4, or from 5 where units 3
    // and 4 are a surrogate pair, so that it does not start inside the pair. The shifts leave the
    // upper six bits: 0x36 for the first half, 0x37 for the second.
    const int32_t first = backward ? start - 2 : start;  // of what may be a surrogate pair
    const bool isPair = first >= begin && first + 1 < end && (*input)[first] >> 10 == 0x36 &&
                        (*input)[first + 1] >> 10 == 0x37;
    start += (backward ? -1 : 1) * (isPair ? 2 : 1);
  }
  return regex->Find(input, begin, end, start, experience);
}

RegexGroup RegexMatch::Group(int32_t number) const {
  if (!regex || !regex->syntax_.groupNames.contains(number)) return {};
  // Numbers may have gaps while `groups` has none: with groups 0, 1 and 5, number 5 stands at
  // place 2.
  return groups[std::distance(regex->syntax_.groupNames.begin(),
                              regex->syntax_.groupNames.find(number))];
}

RegexMatches::RegexMatches(SharedRegex regex, SharedText input, int32_t start) {
  // As if a match ended there.
  next_.regex = std::move(regex);
  next_.input = std::move(input);
  next_.index = start;
}

bool RegexMatches::FindUpTo(int32_t count) {
  // `next_` serves only for the first match; later ones start from the last one found. Clearing it
  // when a search fails keeps the text from being searched again.
  while (next_.regex && static_cast<int32_t>(found_.size()) < count) {
    RegexMatch match =
        found_.empty() ? next_.regex->Match(next_.input, next_.index) : found_.back().NextMatch();
    if (!match.Success()) {
      next_ = {};
      break;
    }
    found_.push_back(std::move(match));
  }
  return static_cast<int32_t>(found_.size()) >= count;
}

int32_t RegexMatches::Count() {
  FindUpTo(INT32_MAX);
  return static_cast<int32_t>(found_.size());
}

RegexMatch RegexMatches::Item(int32_t index) {
  // Refuses INT32_MAX before `index + 1` can overflow.
  if (index < 0 || index == INT32_MAX || !FindUpTo(index + 1)) FailFor("i");
  return found_[index];
}

std::vector<RegexMatch> Regex::FindAll(const SharedText& input, int32_t count,
                                       int32_t start) const {
  std::vector<RegexMatch> matches;
  for (RegexMatch match = Match(input, start); match.Success(); match = match.NextMatch()) {
    matches.push_back(match);
    // A count below 1 never equals the size after a push and thus means no limit. Replace and
    // Split therefore return early where no match is wanted.
    if (static_cast<int32_t>(matches.size()) == count) break;
  }
  if (IsRightToLeft()) std::ranges::reverse(matches);
  return matches;
}

Text Regex::Replace(const SharedText& input, const Text& replacement, int32_t count,
                    std::optional<int32_t> start) const {
  if (count < -1) FailFor("count", "CountTooSmall");
  const int32_t from = StartOf(*input, start);
  if (count == 0) return *input;
  Text result;
  size_t copied = 0;
  for (const RegexMatch& match : FindAll(input, count, from)) {
    result.append(*input, copied, match.index - copied);
    AppendReplacement(match, replacement, result);
    copied = match.index + match.length;
  }
  return result.append(*input, copied);
}

// $1, ${1}, ${name}, $$, $&, $`, $', $+ and $_; anything else stands for itself.
void Regex::AppendReplacement(const RegexMatch& match, const Text& replacement,
                              Text& result) const {
  const TextView text = replacement;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] != u'$' || i + 1 == text.size()) {
      result += text[i];
      continue;
    }
    const bool isBraced = text[i + 1] == u'{';
    const size_t name = i + 1 + isBraced;
    size_t end = name;
    while (end < text.size() && (isBraced ? text[end] != u'}' : IsDigit(text[end]))) ++end;
    const TextView group = text.substr(name, end - name);
    int32_t number = GroupOfDigits(group);  // a group with a name has a number, too
    if (number < 0) number = GroupNumber(Text(group));
    // A missing group or an open brace falls through to the switch, which keeps it as text. Digits
    // in a row make up one number: with a single group, "$10" stays as it is instead of giving
    // group 1 and a zero.
    if (number >= 0 && (!isBraced || end < text.size())) {
      result += match.Group(number).Value();
      i = isBraced ? end : end - 1;
      continue;
    }
    switch (text[++i]) {
      case u'$':
        result += u'$';
        break;
      case u'&':
        result += match.Value();
        break;
      case u'`':
        result.append(*match.input, 0, match.index);
        break;
      case u'\'':
        result.append(*match.input, match.index + match.length);
        break;
      case u'+':
        result += match.groups.back().Value();
        break;
      case u'_':
        result += *match.input;
        break;
      default:
        result += {u'$', text[i]};
    }
  }
}

std::vector<Text> Regex::Split(const SharedText& input, int32_t count,
                               std::optional<int32_t> start) const {
  if (count < 0) FailFor("count", "CountTooSmall");
  const int32_t from = StartOf(*input, start);
  if (count == 1) return {*input};
  std::vector<Text> pieces;
  int32_t copied = 0;
  // Two pieces need one cut, and a `count` of 0 turns into -1, no limit. Texts from groups are not
  // counted: "a-b-c" split by "(-)" into 2 gives "a", "-" and "b-c".
  for (const RegexMatch& match : FindAll(input, count - 1, from)) {
    pieces.push_back(input->substr(copied, match.index - copied));
    copied = match.index + match.length;
    const size_t groups = pieces.size();
    for (size_t i = 1; i < match.groups.size(); ++i) {
      if (match.groups[i].Success()) pieces.push_back(match.groups[i].Value());
    }
    // FindAll has already ordered the matches; only the groups of this one still need turning
    // round.
    if (IsRightToLeft()) std::reverse(pieces.begin() + groups, pieces.end());
  }
  pieces.push_back(input->substr(copied));
  return pieces;
}

}  // namespace korvo::values
