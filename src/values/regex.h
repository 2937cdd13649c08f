#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "common/text.h"
#include "values/regex/matcher.h"

namespace korvo::values {

class Regex;
using SharedRegex = std::shared_ptr<const Regex>;
using SharedText = std::shared_ptr<const Text>;

// What a group took, at one time.
struct RegexCapture {
  SharedText input;
  int32_t index = 0, length = 0;

  Text Value() const { return input ? input->substr(index, length) : Text(); }
};

// What a group took last, and before. Nothing, where it took no part.
struct RegexGroup : RegexCapture {
  std::vector<RegexCapture> captures;
  bool Success() const { return !captures.empty(); }
};

// What searches in a text have cost and taught so far, for those behind them.
struct RegexExperience {
  int64_t steps = 0;
  std::shared_ptr<const regex::Forecast> forecast;
};

// One place where a pattern fits. Of a search that found nothing: unsuccessful and empty.
struct RegexMatch : RegexGroup {
  SharedRegex regex;
  std::vector<RegexGroup>
      groups;  // in the order of their numbers, the first being the match itself
  // The part of the input that was searched.
  int32_t begin = 0, end = 0;
  RegexExperience experience;

  RegexMatch NextMatch() const;
  // Without captures where there is no group of that number.
  RegexGroup Group(int32_t number) const;
};

// Matches one after the other, found when somebody asks for them.
class RegexMatches {
 public:
  RegexMatches(SharedRegex regex, SharedText input, int32_t start);

  int32_t Count();
  RegexMatch Item(int32_t index);

 private:
  bool FindUpTo(int32_t count);

  std::vector<RegexMatch> found_;
  RegexMatch next_;
};

// A compiled pattern. Nothing changes it, so that any number of threads may search with it.
class Regex : public std::enable_shared_from_this<Regex> {
 public:
  static constexpr int64_t kNoTimeout = -10'000;  // in ticks of 100 ns

  // Both throw ArgumentException where the pattern or an argument is none. Get() keeps those that
  // were asked for last.
  static std::shared_ptr<Regex> Create(const Text& pattern, int32_t options = 0,
                                       int64_t timeout = kNoTimeout);
  static SharedRegex Get(const Text& pattern, int32_t options = 0, int64_t timeout = kNoTimeout);
  static int32_t CacheSize();
  static void SetCacheSize(int32_t size);

  // Makes a text match itself, and takes that back.
  static Text Escape(const Text& text);
  static Text Unescape(const Text& text) { return regex::Unescape(text); }

  const Text& Pattern() const { return pattern_; }
  int32_t Options() const { return options_; }
  int64_t Timeout() const { return timeout_; }
  bool IsRightToLeft() const { return options_ & regex::kRightToLeft; }

  std::vector<Text> GroupNames() const;
  Text GroupName(int32_t number) const;         // empty where there is none
  int32_t GroupNumber(const Text& name) const;  // -1 where there is none

  // Without a start, searches begin at the start of the input; right to left, at its end.
  int32_t StartOf(const Text& input, std::optional<int32_t> start) const;
  RegexMatch Match(const SharedText& input, std::optional<int32_t> start = {}) const;
  // Sees nothing of the input but this range.
  RegexMatch MatchWithin(const SharedText& input, int32_t begin, int32_t length) const;
  // At most `count` matches, -1 standing for all.
  Text Replace(const SharedText& input, const Text& replacement, int32_t count = -1,
               std::optional<int32_t> start = {}) const;
  // Into at most `count` pieces, 0 standing for any number. What groups took stands between them.
  std::vector<Text> Split(const SharedText& input, int32_t count = 0,
                          std::optional<int32_t> start = {}) const;

 private:
  friend struct RegexMatch;
  friend class RegexMatches;

  Regex(const Text& pattern, int32_t options, int64_t timeout, bool isTurkish);
  int32_t GroupOfDigits(TextView digits) const;  // -1 where there is none
  RegexMatch Find(const SharedText& input, int32_t begin, int32_t end, int32_t start,
                  RegexExperience experience = {}) const;
  // Up to `count` matches, in the order of the input.
  std::vector<RegexMatch> FindAll(const SharedText& input, int32_t count, int32_t start) const;
  void AppendReplacement(const RegexMatch& match, const Text& replacement, Text& result) const;

  Text pattern_;
  int32_t options_;
  int64_t timeout_;
  regex::Syntax syntax_;
  regex::Program program_;
};

}  // namespace korvo::values
