/*
 * Tests the regular expressions in two ways: random patterns, whose results must agree with
 * another way of finding them, and tables of fixed cases. The other way is PCRE2, the forecast
 * beside the matcher that tries, or a mirrored pattern run from right to left. Random runs skip
 * what one side cannot answer and then check how many cases were left, so that skipping cannot
 * hollow them out. The generators have fixed seeds, so a failure comes back on the next run. Later
 * tests cover time limits, replacing, splitting and escaping.
 */
#include "values/regex.h"

#include <gtest/gtest.h>

// pcre2.h demands this before it is included; 16 fits the char16_t texts.
#define PCRE2_CODE_UNIT_WIDTH 16
#include <pcre2.h>

#include <algorithm>
#include <random>

#include "common/errors.h"

namespace korvo::values {
namespace {

// Copies the text into shared ownership, so callers may pass a temporary.
SharedText Shared(const Text& text) { return std::make_shared<const Text>(text); }

// Every match with its groups: "0-2:ab(1-2:b)".
std::string Describe(const SharedRegex& regex, const Text& input) {
  // A group is written as start+length, or as - if it took no part: (a)|b in "ab" gives "0+1 0+1 |
  // 1+1 - | ".
  std::string result;
  for (RegexMatch match = regex->Match(Shared(input)); match.Success(); match = match.NextMatch()) {
    for (const RegexGroup& group : match.groups) {
      result +=
          group.Success() ? std::to_string(group.index) + "+" + std::to_string(group.length) : "-";
      result += " ";
    }
    result += "| ";
  }
  return result;
}

// The same by PCRE2; nothing where it gives up.
std::optional<std::string> DescribeByPcre(const Text& pattern, int32_t options, const Text& input) {
  int error;
  size_t place;
  // PCRE2_ALT_CIRCUMFLEX lets ^ in multiline mode match after a line break that ends the text too,
  // which PCRE2 otherwise leaves out.
  const uint32_t flags = PCRE2_NO_START_OPTIMIZE | PCRE2_ALT_CIRCUMFLEX | PCRE2_NO_AUTO_POSSESS |
                         (options & regex::kIgnoreCase ? PCRE2_CASELESS : 0) |
                         (options & regex::kMultiline ? PCRE2_MULTILINE : 0) |
                         (options & regex::kSingleLine ? PCRE2_DOTALL : 0);
  const auto* code = reinterpret_cast<PCRE2_SPTR16>(pattern.data());
  const std::unique_ptr<pcre2_code_16, decltype(&pcre2_code_free_16)> compiled(
      pcre2_compile_16(code, pattern.size(), flags, &error, &place, nullptr), pcre2_code_free_16);
  if (!compiled) return std::nullopt;
  const std::unique_ptr<pcre2_match_data_16, decltype(&pcre2_match_data_free_16)> data(
      pcre2_match_data_create_from_pattern_16(compiled.get(), nullptr), pcre2_match_data_free_16);
  std::string result;
  // The start may equal the size, since an empty match can lie at the very end. The whole text is
  // passed with a start, not its tail, so that \b and lookbehinds still see what comes before.
  for (size_t start = 0; start <= input.size();) {
    const int count = pcre2_match_16(compiled.get(), reinterpret_cast<PCRE2_SPTR16>(input.data()),
                                     input.size(), start, 0, data.get(), nullptr);
    if (count == PCRE2_ERROR_NOMATCH) break;
    // Other negative results, such as a reached match limit, say nothing about the text, so the
    // caller drops the case.
    if (count < 0) return std::nullopt;
    const size_t* spans = pcre2_get_ovector_pointer_16(data.get());
    uint32_t groups;
    // The count from the match ends at the last group that was set; the pattern's own count also
    // covers unset groups after it.
    pcre2_pattern_info_16(compiled.get(), PCRE2_INFO_CAPTURECOUNT, &groups);
    for (uint32_t i = 0; i <= groups; ++i) {
      result += spans[2 * i] == PCRE2_UNSET ? "-"
                                            : std::to_string(spans[2 * i]) + "+" +
                                                  std::to_string(spans[2 * i + 1] - spans[2 * i]);
      result += " ";
    }
    result += "| ";
    // After an empty match the search moves one on, or it would find the same place forever: b? in
    // "ab" gives 0+0, 1+1 and 2+0.
    start = spans[1] + (spans[0] == spans[1]);
  }
  return result;
}

// A pattern over a, b and c that both dialects read alike.
class RandomPattern {
 public:
  // The generator is shared with the caller, so each new pattern continues its sequence, while the
  // group counts start again at zero.
  explicit RandomPattern(std::mt19937& random) : random_(random) {}

  Text Make(int depth = 4) {
    Text pattern;
    // One to three items in a row, and in a quarter of the cases an alternative one level
    // shallower. The falling depth ends the recursion.
    for (int i = 1 + random_() % 3; i > 0; --i) pattern += Item(depth);
    if (depth > 0 && random_() % 4 == 0) pattern += u"|" + Make(depth - 1);
    return pattern;
  }

 private:
  Text Item(int depth) {
    constexpr TextView kItems[] = {u"a",   u"b", u"c", u"a",   u"b",     u"[ab]",   u"[^a]",   u".",
                                   u"\\w", u"^", u"$", u"\\b", u"(?!b)", u"(?<=a)", u"(?<!ab)"};
    // Depth 0 always takes a simple item, so no group opens there.
    if (depth == 0 || random_() % 3) {
      const TextView item = kItems[random_() % std::size(kItems)];
      // Anchors and lookarounds take no quantifier.
      const bool isPlace = item[0] == u'^' || item[0] == u'$' || item == u"\\b" || item[0] == u'(';
      return isPlace ? Text(item) : Text(item) + Quantifier();
    }
    constexpr TextView kOpen[] = {u"(", u"(", u"(?:", u"(?>", u"(?=", u"(?!", u"(?(?=", u"(?(?!"};
    const size_t kind = random_() % std::size(kOpen);
    // A reference is made only after some group has closed. After ((a)b) closed_ is 2, so it reads
    // \2.
    if (kind < 2 && random_() % 5 == 0 && closed_ > 0) {
      return u"\\" + Text(1, static_cast<char16_t>(u'0' + closed_)) + Quantifier();
    }
    // After nine groups a plain letter takes the place of a further one.
    if (kind < 2 && ++opened_ > 9) return u"a";
    const Text body = Make(depth - 1);
    if (kind < 2) closed_ = opened_;  // may refer to a group that is open: fails in both
    // The body is the condition, a lookahead, and its parenthesis closes here; the two items are
    // the branches for yes and no.
    if (kind >= 6) {
      return Text(kOpen[kind]) + body + u")" + Item(depth - 1) + u"|" + Item(depth - 1) + u")";
    }
    // Kinds below 4 are the capturing, plain and atomic groups; the lookaheads after them get no
    // quantifier.
    return Text(kOpen[kind]) + body + u")" + (kind < 4 ? Quantifier() : Text());
  }

  Text Quantifier() {
    constexpr TextView kQuantifiers[] = {u"",   u"",   u"",   u"",    u"*",     u"+",      u"?",
                                         u"*?", u"+?", u"??", u"{2}", u"{1,3}", u"{0,2}?", u"{2,}"};
    return Text(kQuantifiers[random_() % std::size(kQuantifiers)]);
  }

  std::mt19937& random_;
  int opened_ = 0, closed_ = 0;
};

TEST(Regex, FindsWhatPcreFinds) {
  std::mt19937 random(7);
  int compared = 0;
  for (int i = 0; i < 20000; ++i) {
    const Text pattern = RandomPattern(random).Make();
    // Zero to eleven characters, so the empty text occurs too.
    Text input(random() % 12, u' ');
    for (char16_t& c : input) c = u"aaabbbcC\n "[random() % 10];
    const int32_t options = random() % 4 | (random() % 2 ? regex::kSingleLine : 0);
    const auto expected = DescribeByPcre(pattern, options, input);
    // PCRE2 refused the pattern or gave up, so there is nothing to compare with.
    if (!expected) continue;
    ++compared;
    ASSERT_EQ(Describe(Regex::Create(pattern, options), input), *expected)
        << ToUtf8(pattern) << " with " << options << " in '" << ToUtf8(input) << "', number " << i;
  }
  EXPECT_GT(compared, 15000);
}

// What takes long is found in another way, which has to find the same.
TEST(Regex, ForeseesWhatItFindsByTrying) {
  std::mt19937 random(9);
  int foreseen = 0;
  for (int i = 0; i < 5000; ++i) {
    const Text pattern = RandomPattern(random).Make();
    Text input(random() % 12, u' ');
    for (char16_t& c : input) c = u"aaabbbcC\n "[random() % 10];
    const bool rightToLeft = random() % 2;
    // A search from right to left begins behind the last character.
    const int start = rightToLeft ? static_cast<int>(input.size()) : 0;

    const regex::Syntax syntax = regex::Parse(pattern, 0, false);
    const regex::Program program = regex::Compile(syntax, rightToLeft);
    regex::Deadline deadline(-1);
    regex::Matcher matcher(program, input, rightToLeft, deadline);
    const auto tried = matcher.Find(start, 100'000, nullptr);
    const auto forecast = regex::Forecast::Make(syntax, input, rightToLeft, deadline);
    // Has to be asked after Find: a matcher that gave up has not shown whether there is a match.
    if (matcher.HasGivenUp() || !forecast->IsExact()) continue;
    // The place comes first and the groups are then read at that place, so both steps are held
    // against the single result of trying.
    const auto place = forecast->NextStart(start);
    ASSERT_EQ(place.has_value(), tried.has_value()) << ToUtf8(pattern + u" in " + input);
    if (place) {
      ASSERT_EQ(forecast->MatchAt(*place), *tried) << ToUtf8(pattern + u" in " + input);
    }
    ++foreseen;
  }
  EXPECT_GT(foreseen, 4500);
}

// A pattern and the one that finds the same from right to left in a mirrored text.
struct Mirrored {
  Text pattern, mirror;
};

Mirrored MakeMirrored(std::mt19937& random, int depth, int& groups) {
  // Each item stands beside its mirror: the start of the text becomes its end, and a lookahead
  // becomes a lookbehind.
  constexpr TextView kItems[][2] = {{u"a", u"a"},          {u"b", u"b"},         {u"[ab]", u"[ab]"},
                                    {u".", u"."},          {u"\\b", u"\\b"},     {u"\\A", u"\\z"},
                                    {u"(?=a)", u"(?<=a)"}, {u"(?<!b)", u"(?!b)"}};
  constexpr TextView kQuantifiers[] = {u"", u"", u"*", u"+?", u"?", u"{2}", u"{1,3}?", u"{2,}"};
  Mirrored result;
  for (int i = 1 + random() % 3; i > 0; --i) {
    const size_t item = random() % std::size(kItems);
    Text pattern(kItems[item][0]), mirror(kItems[item][1]);
    if (depth > 0 && random() % 3 == 0) {
      // Names tie the groups of both patterns together, as numbers follow the order of opening,
      // which the mirror turns round. The shared counter keeps them distinct: depth 2 allows at
      // most 3 + 3 * 2 * 3 = 21, within the alphabet.
      const Text name = u"n" + Text(1, static_cast<char16_t>(u'A' + groups++));
      const Mirrored first = MakeMirrored(random, depth - 1, groups);
      const Mirrored second = MakeMirrored(random, depth - 1, groups);
      // In the pattern the reference follows its group; in the mirror it stands before it, since a
      // search from the right reaches the group first. The alternatives keep their order, which is
      // that of trying and not of place.
      const Text reference = random() % 2 ? u"\\k<" + name + u">" : u"";
      pattern =
          u"(?:(?<" + name + u">" + first.pattern + u"|" + second.pattern + u")" + reference + u")";
      mirror =
          u"(?:" + reference + u"(?<" + name + u">" + first.mirror + u"|" + second.mirror + u"))";
    }
    // Only \b and \A go without a quantifier; the lookarounds begin with a parenthesis, as groups
    // do, and can get one.
    const TextView quantifier = item < 4 || pattern[0] == u'(' ? kQuantifiers[random() % 8] : u"";
    result.pattern += Text(pattern).append(quantifier);
    // Items are put in front here and at the back above: a and then (?=a) give a(?=a) and (?<=a)a.
    result.mirror = Text(mirror).append(quantifier) + result.mirror;
  }
  return result;
}

// The groups of all matches by name; those of a mirrored search as they lie in the mirror.
std::vector<std::map<Text, std::pair<int, int>>> GroupsOf(const SharedRegex& regex,
                                                          const Text& input) {
  std::vector<std::map<Text, std::pair<int, int>>> all;
  for (RegexMatch match = regex->Match(Shared(input)); match.Success(); match = match.NextMatch()) {
    auto& groups = all.emplace_back();
    for (size_t i = 0; i < match.groups.size(); ++i) {
      const RegexGroup& group = match.groups[i];
      // Groups that took no part are left out, so they count as equal when missing on both sides.
      if (!group.Success()) continue;
      // Counted from the other end: in five characters, a group at 1 with length 2 lies at 5 - 1 -
      // 2 = 2 in the mirror.
      const int end = static_cast<int>(input.size()) - group.index - group.length;
      groups[regex->GroupNames()[i]] = {regex->IsRightToLeft() ? end : group.index, group.length};
    }
  }
  return all;
}

TEST(Regex, SearchesFromRightToLeftAsInAMirror) {
  std::mt19937 random(8);
  int tooLong = 0;
  for (int i = 0; i < 20000; ++i) {
    int groups = 0;
    const Mirrored m = MakeMirrored(random, 2, groups);
    Text input(random() % 12, u' ');
    for (char16_t& c : input) c = u"aaabb c"[random() % 7];
    constexpr int64_t kTicks =
        100'000;  // some patterns have millions of ways through a few letters
    // Either search may run out of time. Such a pair is only counted, and the limit below keeps
    // these few.
    try {
      ASSERT_EQ(GroupsOf(Regex::Create(m.pattern, 0, kTicks), input),
                GroupsOf(Regex::Create(m.mirror, regex::kRightToLeft, kTicks),
                         {input.rbegin(), input.rend()}))
          << ToUtf8(m.pattern) << " in '" << ToUtf8(input) << "'";
    } catch (const InvalidOperationException&) {
      ++tooLong;
    }
  }
  EXPECT_LT(tooLong, 100);
}

std::string FirstOf(const Text& pattern, const Text& input, int32_t options = 0) {
  // Without a match the result is the word none, so no case may expect that word as its text.
  const RegexMatch match = Regex::Create(pattern, options)->Match(Shared(input));
  return match.Success() ? ToUtf8(match.Value()) : "none";
}

TEST(Regex, KnowsWhatOthersLack) {
  const struct {
    TextView pattern, input;
    std::string match;
    int32_t options = 0;
  } cases[] = {
      // Balanced parentheses: every closing one takes back an opening one.
      {u"^(?:[^()]|(?<open>\\()|(?<-open>\\)))*(?(open)(?!))$", u"(a(b)c)", "(a(b)c)"},
      {u"^(?:[^()]|(?<open>\\()|(?<-open>\\)))*(?(open)(?!))$", u"(a(b)c", "none"},
      {u"(?<=a+b)c", u"aaabc", "c"},  // looks back any way
      {u"[a-z-[aeiou]]+", u"aeixyzo", "xyz"},
      {u"\\p{IsGreek}+", u"abc\u03B1\u03B2", "\u03B1\u03B2"},
      {u"\\p{Lu}\\P{Lu}", u"ab\u00C4c", "\u00C4c"},
      {u"(?'n'a)(?<2>b)\\k<n>\\2", u"abab", "abab"},
      {u"a (?# comment) b # more", u"ab", "ab", regex::kIgnoreWhiteSpace},
      {u"(?i)\u00E4(?-i)b", u"\u00C4B\u00C4b", "\u00C4b"},
      {u"(a)?(?(1)b|c)", u"c", "c"},
      {u"(?(?=\\d)\\d+|[a-z]+)!", u"12a ab!", "ab!"},
      {u"(?(?<!a)b|c)+", u"abacb", "cb"},
      {u"(?(a|b)..|.)", u"cab", "c"},
      {u"\\d+", u"12 34", "34", regex::kRightToLeft},
      {u"(\\w+) \\1", u"the the", "the the"},
      {u"\\w+", u"\u00E4b", "b", regex::kEcmaScript},
      {u"a{,2}", u"a{,2}", "a{,2}"},  // no quantifier
  };
  // In "(a(b)c" two parentheses open and one closes, so a capture of open remains and (?!) fails
  // the match. In "abacb" the condition (?<!a) asks for c only right after an a: the first such c
  // is at 3, and the b after it follows no a, which gives "cb".
  for (const auto& c : cases) {
    EXPECT_EQ(FirstOf(Text(c.pattern), Text(c.input), c.options), c.match) << ToUtf8(c.pattern);
  }
  // What lies between two groups.
  const RegexMatch between = Regex::Create(u"(?<a>x)y(?<b-a>z)")->Match(Shared(u"xyz"));
  // (?<b-a>z) takes back the capture of a and gives b what lies between: from the end of x at 1 to
  // the start of z at 2.
  EXPECT_FALSE(between.groups[1].Success());
  EXPECT_EQ(between.groups[2].Value(), u"y");
}

TEST(Regex, NumbersUnnamedGroupsFirst) {
  // The unnamed (b) gets 1, then x gets 2 for both of its groups, and 7 keeps its number. Names
  // and groups are listed by rising number, so group 7 is at position 3, and number 3 has no name.
  const SharedRegex regex = Regex::Create(u"(?<x>a)(b)(?<7>c)(?<x>d)");
  EXPECT_EQ(regex->GroupNames(), (std::vector<Text>{u"0", u"1", u"x", u"7"}));
  EXPECT_EQ(regex->GroupNumber(u"x"), 2);
  EXPECT_EQ(regex->GroupName(7), u"7");
  EXPECT_EQ(regex->GroupName(3), u"");
  EXPECT_EQ(regex->Match(Shared(u"abcd")).groups[2].captures.size(), 2U);
  const SharedRegex plain = Regex::Create(u"(a)");
  EXPECT_EQ(plain->GroupNumber(u"1"), 1);
  // A sign or a space before the digits makes it no group number.
  for (const char16_t* name : {u"+1", u" 1", u"2", u""}) EXPECT_EQ(plain->GroupNumber(name), -1);
}

TEST(Regex, RefusesWhatIsNoPattern) {
  for (const char16_t* pattern :
       {u"(", u")", u"[a", u"*a", u"a**", u"a{2,1}", u"\\", u"\\q", u"\\1", u"\\k<x>", u"[b-a]",
        u"(?<n>a", u"(?z)", u"\\p{Xy}", u"\\x1", u"(?(1)a|b|c)", u"(?<0>a)", u"(?(?i)a|b)"}) {
    EXPECT_THROW(Regex::Create(pattern), ArgumentException) << ToUtf8(pattern);
  }
  for (const char16_t* open : {u"(", u"(?<a>", u"(?i:", u"(?=", u"(?(a)", u"(?(1)", u"[a-"}) {
    // These are never closed and so are wrong in any case; what counts is that 20,000 levels end
    // in an exception and not in a stack overflow.
    Text deep;
    for (int depth = 0; depth < 20000; ++depth) deep += open;
    EXPECT_THROW(Regex::Create(deep), ArgumentException) << ToUtf8(open);
  }
  for (const int32_t options : {2048, -1, 256 | 4, 1024 | 64, 1024 | 256}) {
    EXPECT_THROW(Regex::Create(u"a", options), ArgumentOutOfRangeException) << options;
  }
  // The pattern itself is valid and only the option cannot serve a reference, hence another
  // exception than for a bad pattern.
  EXPECT_THROW(Regex::Create(u"(a)\\1", regex::kNonBacktracking), NotSupportedException);
  for (const int64_t ticks : {0LL, -1LL, 21'474'836'460'001LL}) {
    EXPECT_THROW(Regex::Create(u"a", 0, ticks), ArgumentOutOfRangeException) << ticks;
  }
}

TEST(Regex, TakesTimeThatGrowsWithTheText) {
  constexpr int64_t kTicks = 300'000'000;  // far less than most of these would take by trying
  // A run of n letters can be split for (a+)+ in 2^(n-1) ways, eight for four letters, so trying
  // them all would never end here. For \w+@\w+ it is still some 200,000 starts with up to 200,000
  // steps each.
  const Text many(200'000, u'a');
  const std::pair<TextView, Text> nowhere[] = {
      {u"^(a+)+$", many + u"b"},
      {u"^(a|a?)+$", many + u"b"},
      {u"(a+a+)+b", many},
      {u"^(?=.*\\d)((\\w+)\\s?)*$", many + u"1!"},
      {u"^(?:(?=a)a+)+$", many + u"b"},
      {u"^(?:(?>a?)a|(?<!b)a)+$", many + u"b"},
      {u"\\w+@\\w+", many},
      {u"(?(?=a)\\w+|b)@", many},
      {u"(\\w)\\1*@", many},
      {u"(?:a|b)*c", many + many + many + many + many},
      {u"(?:){200000000}x", u"a"},
  };
  for (const auto& [pattern, input] : nowhere) {
    // Running out of time would throw and so fail the test too, not pass as a missing match.
    EXPECT_FALSE(Regex::Create(Text(pattern), 0, kTicks)->Match(Shared(input)).Success())
        << ToUtf8(pattern);
  }
  // Two rounds take a letter each; the other 199,999,998 are empty.
  EXPECT_EQ(FirstOf(u"(?:a?){200000000}x", u"aax"), "aax");
  EXPECT_EQ(FirstOf(u"(?:\\w+\\s?)*(?=!)", many + u"!?"), ToUtf8(many));
  // What was learned of a text serves all searches in it.
  const SharedRegex regex = Regex::Create(u"(?:\\w+\\s?)*[!?]", 0, kTicks);
  Text input;
  // Each sentence has 46 characters, nine words and one mark, hence the counts 2,000 and 18,000
  // below.
  for (int i = 0; i < 2000; ++i) input += u"some words without an end, and some with one! ";
  EXPECT_EQ(RegexMatches(regex, Shared(input), 0).Count(), 2000);
  // Each of the 18,000 words looks ahead for an @ that never comes, over 46,000 characters on
  // average.
  const SharedRegex words = Regex::Create(u"\\w+(?!.*@)", 0, kTicks);
  EXPECT_EQ(RegexMatches(words, Shared(input), 0).Count(), 18000);

  // References depend on what was taken before: here only the time helps.
  EXPECT_THROW(Regex::Create(u"^(?:(a)|\\1a?|a)+$", 0, 500'000)->Match(Shared(many + u"b")),
               InvalidOperationException);
}

TEST(Regex, ReplacesAndSplits) {
  const auto replace = [](const Text& pattern, const Text& input, const Text& by,
                          int32_t count = -1, int32_t options = 0) {
    return ToUtf8(Regex::Create(pattern, options)->Replace(Shared(input), by, count));
  };
  // The unnamed group is number 1 and y comes after it, so $1 is 12 and ${y} is 27. $$ gives one
  // dollar sign, and what names no group stays as written.
  EXPECT_EQ(replace(u"(?<y>\\d+)-(\\d+)", u"on 27-12!", u"$1/${y}$$$&$3$x${z}$"),
            "on 12/27$27-12$3$x${z}$!");
  // Digits are a number, also of a group that has a name.
  EXPECT_EQ(replace(u"(?<n>a)(b)(?<7>y)", u"xaby", u"$2${2}$1$7$3$4"), "xaaby$3$4");
  // The text before the match, the text after it, the whole input and the last group; without
  // groups the last one is the match itself.
  EXPECT_EQ(replace(u"b", u"abc", u"[$`|$'|$_|$+]"), "a[a|c|abc|b]c");
  EXPECT_EQ(replace(u"a", u"aaa", u"b", 2), "bba");
  // The count runs in the direction of the search, so the first a is the one that stays.
  EXPECT_EQ(replace(u"a", u"aaa", u"b", 2, regex::kRightToLeft), "abb");
  // Four empty matches, at 0, 1, 3 and 4; position 2 lies between the halves of the surrogate
  // pair.
  EXPECT_EQ(replace(u"", u"a\U0001F600b", u"-"), "-a-\U0001F600-b-");  // no pair is torn

  const auto split = [](const Text& pattern, const Text& input, int32_t count = 0,
                        int32_t options = 0) {
    // Each piece ends with a bar, so an empty piece can be told from none.
    std::string pieces;
    for (const Text& piece : Regex::Create(pattern, options)->Split(Shared(input), count))
      pieces += ToUtf8(piece) + "|";
    return pieces;
  };
  // Captured separators become pieces too, but a group that took no part adds none: the first
  // comma has no semicolon.
  EXPECT_EQ(split(u"(,)(;)?", u"a,b,;c"), "a|,|b|,|;|c|");
  // The limit counts the parts between separators, not the captures, so only the last separator
  // splits. The parts keep the order of the text, while the groups come in reverse.
  EXPECT_EQ(split(u"(,)(;)?", u"a,b,;c", 2, regex::kRightToLeft), "a,b|;|,|c|");
  EXPECT_EQ(split(u",", u"a,b,c", 2), "a|b,c|");
  EXPECT_EQ(split(u",", u"a,b", 1), "a,b|");
  EXPECT_EQ(split(u"x", u""), "|");
}

TEST(Regex, EscapesAndTakesItBack) {
  // The closing ] and } stay as they are; the space and # are escaped, as they have a meaning when
  // white space is ignored.
  EXPECT_EQ(Regex::Escape(u"a\t[b]{c} #"), u"a\\t\\[b]\\{c}\\ \\#");
  // Octal 101 is 65, the letter A, and \cA is the character 1. A lone backslash at the end is
  // dropped.
  EXPECT_EQ(Regex::Unescape(u"\\x41\\u00e4\\cA\\101\\.\\"), u"A\u00E4\u0001A.");
  EXPECT_THROW(Regex::Unescape(u"\\q"), ArgumentException);
  EXPECT_THROW(Regex::Unescape(u"\\c"), ArgumentException);
}

}  // namespace
}  // namespace korvo::values
