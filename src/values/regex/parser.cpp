/*
 * Turns the text of a pattern into a tree of nodes by recursive descent, and resolves escapes in
 * plain text through the same character reader. The pattern is read twice: the first run collects
 * group numbers and names and its tree is dropped, then names get their numbers, and the second
 * run builds the tree that is returned. Each level reads from one shared position: an alternation
 * asks for sequences, a sequence for items, and each item may be wrapped in a repeat. The options
 * in force change while reading, so groups save and restore them. Errors leave as exceptions that
 * carry the position.
 */
#include <unicode/uchar.h>

#include <algorithm>
#include <optional>
#include <set>

#include "common/errors.h"
#include "common/limits.h"
#include "values/characters.h"
#include "values/regex/syntax.h"

namespace korvo::values::regex {
namespace {

using icu::UnicodeSet;
using Kind = Node::Kind;

UnicodeSet SetOf(const char16_t* pattern) {
  UErrorCode error = U_ZERO_ERROR;
  return UnicodeSet(icu::UnicodeString(pattern), error);
}

// Made once; thawed copies are cheap.
const UnicodeSet& WordUnits(bool isEcma) {
  // Built at the first call and shared from then on; whoever wants to change a set must copy it
  // first, as TakeClassEscape() does.
  static const UnicodeSet all = SetOf(u"[\\p{L}\\p{M}\\p{Nd}\\p{Pc}]");
  static const UnicodeSet ascii = SetOf(u"[A-Za-z0-9_]");
  return isEcma ? ascii : all;
}
const UnicodeSet& Digits(bool isEcma) {
  static const UnicodeSet all = SetOf(u"[\\p{Nd}]"), ascii = SetOf(u"[0-9]");
  return isEcma ? ascii : all;
}
const UnicodeSet& Blanks(bool isEcma) {
  static const UnicodeSet all = SetOf(u"[\\f\\n\\r\\t\\v\\u0085\\p{Z}]");
  static const UnicodeSet ascii = SetOf(u"[\\f\\n\\r\\t\\v\\u0020]");
  return isEcma ? ascii : all;
}

NodePtr Make(Kind kind) {
  auto node = std::make_unique<Node>();
  node->kind = kind;
  return node;
}

// Reads characters; what patterns and Unescape() share.
class Reader {
 public:
  // Keeps a reference, so the text must outlive the reader.
  explicit Reader(const Text& text) : text_(text) {}

 protected:
  bool AtEnd() const { return position_ >= text_.size(); }
  // Past the end this gives u'\0', which a pattern may also contain; where the difference matters,
  // callers ask AtEnd().
  char16_t Peek(size_t ahead = 0) const {
    return position_ + ahead < text_.size() ? text_[position_ + ahead] : u'\0';
  }
  // Does not look for the end: the caller must know that a character is left.
  char16_t Next() { return text_[position_++]; }
  // Inlined it would double the stack that groups within groups take under the sanitizers.
  [[gnu::noinline]] bool Take(TextView expected) {
    // All or nothing: where the text differs or is too short, the position stays, so callers can
    // try one spelling after the other.
    if (TextView(text_).substr(position_, expected.size()) != expected) return false;
    position_ += expected.size();
    return true;
  }

  // Reports the place where reading stands now, which may lie behind the part that is at fault.
  // Never returns, so callers such as Find() need no value after it.
  [[noreturn]] void Fail(const std::string& reason) const {
    throw ArgumentException("MakeException, " + ToUtf8(text_) + ", " + std::to_string(position_) +
                            ", " + reason);
  }

  // Wants exactly this many digits. "4A" gives 0 * 16 + 4 = 4, then 4 * 16 + 10 = 74. Callers ask
  // for at most four, which just fill the 16 bits of the result.
  char16_t TakeHexadecimal(int digits) {
    int value = 0;
    for (int i = 0; i < digits; ++i) {
      const int digit = AtEnd() ? -1 : u_digit(Peek(), 16);
      // u_digit() also knows digits outside ASCII, such as the full-width ones; the second test
      // refuses them.
      if (digit < 0 || Peek() >= 0x80) Fail("InsufficientOrInvalidHexDigits");
      value = value * 16 + digit;
      ++position_;
    }
    return static_cast<char16_t>(value);
  }

  // Reads up to three digits: "101" gives 65. Three digits can exceed a byte, and only the low
  // eight bits are kept: "777" is 511 and becomes 255.
  char16_t TakeOctal() {
    int value = 0;
    for (int i = 0; i < 3 && Peek() >= u'0' && Peek() <= u'7'; ++i)
      value = value * 8 + Next() - u'0';
    return static_cast<char16_t>(value & 0xFF);
  }

  // The character that an escape stands for; the backslash is read.
  char16_t TakeEscaped(bool isEcma) {
    const char16_t c = Peek();
    // Must come before the step forward, since TakeOctal() reads the first digit itself.
    if (c >= u'0' && c <= u'7') return TakeOctal();
    ++position_;
    switch (c) {
      case u'a':
        return 7;
      // Reached from classes and from Unescape(); elsewhere in a pattern ParseEscape() has already
      // taken \b as an anchor.
      case u'b':
        return 8;
      case u'e':
        return 27;
      case u'f':
        return 12;
      case u'n':
        return 10;
      case u'r':
        return 13;
      case u't':
        return 9;
      case u'v':
        return 11;
      case u'x':
        return TakeHexadecimal(2);
      case u'u':
        return TakeHexadecimal(4);
      case u'c':
        return TakeControl();
      default:
        break;
    }
    // Punctuation stands for itself. A letter or digit without a meaning of its own is an error,
    // except under ECMAScript rules, where it stands for itself too.
    if (!isEcma && WordUnits(false).contains(c)) Fail("UnrecognizedEscape, " + ToUtf8(Text(1, c)));
    return c;
  }

  // Small letters count as capitals, then 64 is taken off: "a" becomes "A", 65, and gives 1. The
  // range from 64 to 95 yields 0 to 31.
  char16_t TakeControl() {
    if (AtEnd()) Fail("MissingControlCharacter");
    char16_t c = Next();
    if (c >= u'a' && c <= u'z') c -= u'a' - u'A';
    if (c < 64 || c >= 96) Fail("UnrecognizedControlCharacter");
    return c - 64;
  }

  const Text& text_;
  size_t position_ = 0;
};

class Unescaper : Reader {
 public:
  using Reader::Reader;

  // Copies everything but escapes as it is. A single backslash at the very end is dropped, where a
  // pattern would fail.
  Text Run() {
    Text result;
    while (!AtEnd()) {
      const char16_t c = Next();
      if (c != u'\\') {
        result += c;
      } else if (!AtEnd()) {
        result += TakeEscaped(false);
      }
    }
    return result;
  }
};

// What groups within groups go through stands apart from everything that needs room on the stack,
// which is kept out of line.
class Parser : Reader {
 public:
  Parser(const Text& pattern, int32_t options, bool isTurkish)
      : Reader(pattern), options_(options), isTurkish_(isTurkish) {}

  Syntax Run() {
    // Unnamed groups have the first numbers: a first run counts them.
    const int32_t options = options_;
    ParseAlternation();
    NumberNames();
    // The second run must start as the first did: a top-level (?i) may have changed the options,
    // and unnamed groups must count from 1 again. The collected numbers and names stay, as adding
    // them again changes nothing.
    position_ = 0;
    options_ = options;
    unnamed_ = 0;
    isNumbered_ = true;
    syntax_.root = ParseAlternation();
    // The outermost alternation stops early only at a closing parenthesis that no group has
    // opened.
    if (!AtEnd()) Fail("InsufficientOpeningParentheses");
    return std::move(syntax_);
  }

 private:
  bool Has(Option option) const { return options_ & option; }
  LetterCase Case() const { return {Has(kIgnoreCase), isTurkish_}; }

  // Names take the numbers left free, in the order in which they first appear. In
  // "(?<n>a)(b)(?<3>c)" the numbers 1 and 3 are in use, so n becomes 2; a further name would get
  // 4.
  void NumberNames() {
    syntax_.groupNames.emplace(0, u"0");
    for (const int number : numbers_) syntax_.groupNames[number] = FromUtf8(std::to_string(number));
    int next = 1;
    for (const Text& name : names_) {
      while (syntax_.groupNames.contains(next)) ++next;
      syntax_.groupNames[next] = name;
    }
    // Numbered groups are in here too, under their digits, so that \1 and \k<1> find a group in
    // the same way.
    for (const auto& [number, name] : syntax_.groupNames) byName_[name] = number;
    const int count = static_cast<int>(syntax_.groupNames.size());
    // Gaps in the numbers count as names: "(?<5>a)" has the groups 0 and 5, and 5 is not below the
    // count of 2.
    syntax_.hasNames = !names_.empty() || syntax_.groupNames.rbegin()->first >= count;
  }

  // Tells the number of a group; during the first run only notes that it is there.
  int Define(const Text& name) {
    // Digits are compared by value, so "01" and "1" are one group. Zero is refused because it
    // belongs to the whole match.
    if (std::ranges::all_of(name, IsDigit)) {
      const int number = ToNumber(name);
      if (number == 0) Fail("CapnumNotZero");
      numbers_.insert(number);
      return number;
    }
    if (std::ranges::find(names_, name) == names_.end()) names_.push_back(name);
    return isNumbered_ ? byName_.at(name) : 0;
  }

  int Find(const Text& name) const {
    // A reference may stand in front of its group, so the first run accepts any name; the 0 ends
    // up in the tree that is dropped.
    if (!isNumbered_) return 0;
    const bool isNumber = std::ranges::all_of(name, IsDigit);
    const auto found = byName_.find(isNumber ? FromUtf8(std::to_string(ToNumber(name))) : name);
    if (found != byName_.end()) return found->second;
    Fail((isNumber ? "UndefinedNumberedReference, " : "UndefinedNamedReference, ") + ToUtf8(name));
  }

  int ToNumber(TextView digits) const {
    int64_t number = 0;
    for (const char16_t digit : digits) {
      number = number * 10 + digit - u'0';
      // Tested after every digit, so the 64-bit sum never gets near its own limit, however long
      // the digits are.
      if (number > INT32_MAX) Fail("QuantifierOrCaptureGroupOutOfRange");
    }
    return static_cast<int>(number);
  }

  int TakeNumber() {
    const size_t start = position_;
    while (IsDigit(Peek())) ++position_;
    return ToNumber(TextView(text_).substr(start, position_ - start));
  }

  // Letters and digits of all scripts count here, even under ECMAScript rules. Never returns an
  // empty name, which Define() would take for a number.
  Text TakeName() {
    const size_t start = position_;
    while (!AtEnd() && WordUnits(false).contains(Peek())) ++position_;
    if (position_ == start) Fail("CaptureGroupNameInvalid");
    return text_.substr(start, position_ - start);
  }

  // Comments, and white space where the options say so.
  [[gnu::noinline]] void SkipBlanks() {
    // Goes round again after each find, as comments and white space may follow one another. A "#"
    // comment stops in front of its line feed, which the next round skips as white space.
    for (;;) {
      if (Take(u"(?#")) {
        while (!AtEnd() && Peek() != u')') ++position_;
        if (!Take(u")")) Fail("UnterminatedComment");
      } else if (Has(kIgnoreWhiteSpace) && !AtEnd() && Blanks(true).contains(Peek())) {
        ++position_;
      } else if (Has(kIgnoreWhiteSpace) && Peek() == u'#') {
        while (!AtEnd() && Peek() != u'\n') ++position_;
      } else {
        return;
      }
    }
  }

  // A single branch comes back without an alternation around it. An empty branch is a sequence
  // without children, so "a|" has two branches.
  NodePtr ParseAlternation() {
    NodePtr alternation = Make(Kind::kAlternation);
    do alternation->children.push_back(ParseSequence());
    while (Take(u"|"));
    return alternation->children.size() == 1 ? std::move(alternation->children[0])
                                             : std::move(alternation);
  }

  NodePtr ParseSequence() {
    // Every group passes through here, so this limit bounds the recursion on the thread's stack.
    // Classes within classes count into the same depth.
    if (++depth_ > limits::kMaxPatternDepth) Fail("ExceededNestingDepth");
    NodePtr sequence = Make(Kind::kSequence);
    // Comments must be gone before ParseItem() sees them, as it would take "(?#" for the start of
    // a group. The "|" or ")" that ends a sequence is left for the caller.
    for (SkipBlanks(); !AtEnd() && Peek() != u'|' && Peek() != u')'; SkipBlanks()) {
      NodePtr item = ParseItem();
      if (!item) continue;  // only options
      SkipBlanks();
      sequence->children.push_back(ParseRepeat(std::move(item)));
    }
    --depth_;
    return sequence;
  }

  // Only looks ahead. A brace counts as a quantifier in the forms {n}, {n,} and {n,m}; otherwise
  // it is a plain character, as in "a{,3}" or "a{x}".
  bool IsQuantifier() const {
    const char16_t c = Peek();
    if (c == u'*' || c == u'+' || c == u'?') return true;
    if (c != u'{') return false;
    size_t i = 1;
    while (IsDigit(Peek(i))) ++i;
    if (i == 1) return false;
    if (Peek(i) == u',') {
      ++i;
      while (IsDigit(Peek(i))) ++i;
    }
    return Peek(i) == u'}';
  }

  [[gnu::noinline]] NodePtr ParseRepeat(NodePtr item) {
    if (!IsQuantifier()) return item;
    NodePtr repeat = Make(Kind::kRepeat);
    const char16_t c = Next();
    if (c == u'{') {
      // "{3}" sets both bounds to 3, "{2,}" lifts the upper one, "{2,5}" reads it. IsQuantifier()
      // has checked the form, so digits are there and the step below passes the closing brace.
      repeat->least = repeat->most = TakeNumber();
      if (Take(u",")) repeat->most = Peek() == u'}' ? kNoLimit : TakeNumber();
      ++position_;
      if (repeat->most != kNoLimit && repeat->most < repeat->least) Fail("ReversedQuantifierRange");
    } else {
      // The comparison gives 1 for "+" and 0 for "*" and "?".
      repeat->least = c == u'+';
      repeat->most = c == u'?' ? 1 : kNoLimit;
    }
    repeat->isLazy = Take(u"?");
    // Skipped before the test, so that with white space ignored "a+ +" fails just as "a++" does.
    SkipBlanks();
    if (IsQuantifier()) Fail("NestedQuantifiersNotParenthesized, " + ToUtf8(Text(1, Peek())));
    repeat->children.push_back(std::move(item));
    return repeat;
  }

  NodePtr MakeSet(UnicodeSet set) const {
    // Letter case goes into the set here, at parse time, so an instruction that takes one of a set
    // need not fold letters.
    Case().Close(set);
    NodePtr node = Make(Kind::kSet);
    node->set = CharacterSet(std::move(set));
    return node;
  }
  NodePtr MakeUnit(char16_t unit) const { return MakeSet(UnicodeSet(unit, unit)); }
  static NodePtr MakeAnchor(Anchor anchor) {
    NodePtr node = Make(Kind::kAnchor);
    node->anchor = anchor;
    return node;
  }

  NodePtr ParseItem() {
    if (IsQuantifier()) Fail("QuantifierAfterNothing");
    return Take(u"(") ? ParseGroup() : ParsePlainItem();
  }

  [[gnu::noinline]] NodePtr ParsePlainItem() {
    const char16_t c = Next();
    switch (c) {
      case u'[':
        return MakeClass(ParseClass());
      case u'\\':
        return ParseEscape();
      // Only ^ and $ heed the multiline option; \A, \Z and \z in ParseEscape() keep their meaning
      // whatever the options.
      case u'^':
        return MakeAnchor(Has(kMultiline) ? Anchor::kLineStart : Anchor::kStart);
      case u'$':
        return MakeAnchor(Has(kMultiline) ? Anchor::kLineEnd : Anchor::kFinalLineEnd);
      case u'.': {
        // Sets hold UTF-16 units, so a character beyond 0xFFFF takes two dots.
        UnicodeSet all(0, 0xFFFF);
        if (!Has(kSingleLine)) all.remove(u'\n');
        return MakeClass(std::move(all));
      }
      default:
        return MakeUnit(c);
    }
  }

  // Unlike MakeSet(), leaves letter case alone: ParseClass() has dealt with it before negating,
  // and doing it again could bring back excluded letters.
  NodePtr MakeClass(UnicodeSet set) const {
    NodePtr node = Make(Kind::kSet);
    node->set = CharacterSet(std::move(set));
    return node;
  }

  NodePtr MakeReference(int group) const {
    NodePtr node = Make(Kind::kReference);
    node->group = group;
    // What the group holds is known only while matching, so the letter case must travel with the
    // node.
    node->letterCase = Case();
    node->takesUnset = Has(kEcmaScript);
    return node;
  }

  NodePtr ParseEscape() {
    if (AtEnd()) Fail("UnescapedEndingBackslash");
    const bool isEcma = Has(kEcmaScript);
    const char16_t c = Peek();
    // Tested first, as a digit may mean a group. \0 cannot, and falls through to TakeEscaped() as
    // octal.
    if (c >= u'1' && c <= u'9') return ParseNumberedReference();
    if (auto set = TakeClassEscape()) return MakeClass(std::move(*set));
    ++position_;
    switch (c) {
      case u'A':
        return MakeAnchor(Anchor::kStart);
      case u'Z':
        return MakeAnchor(Anchor::kFinalLineEnd);
      case u'z':
        return MakeAnchor(Anchor::kEnd);
      case u'G':
        return MakeAnchor(Anchor::kLastMatch);
      case u'b':
        return MakeAnchor(Anchor::kWord);
      case u'B':
        return MakeAnchor(Anchor::kNoWord);
      case u'k': {
        const char16_t open = AtEnd() ? u'\0' : Next();
        const char16_t close = open == u'<' ? u'>' : open == u'\'' ? u'\'' : u'\0';
        if (!close) Fail("MalformedNamedReference");
        const Text name = TakeName();
        if (AtEnd() || Next() != close) Fail("MalformedNamedReference");
        return MakeReference(Find(name));
      }
      default:
        // TakeEscaped() reads the character after the backslash itself.
        --position_;
        return MakeUnit(TakeEscaped(isEcma));
    }
  }

  // One digit is a group. More are, where there is such a group, else a character in octal digits.
  NodePtr ParseNumberedReference() {
    const size_t start = position_;
    size_t length = 1;
    while (IsDigit(Peek(length))) ++length;
    const TextView digits = TextView(text_).substr(start, length);
    if (length == 1 && !Has(kEcmaScript)) {
      ++position_;
      return MakeReference(Find(Text(digits)));
    }
    // With twelve groups "\12" is group 12. With five it is the octal character 10, but under
    // ECMAScript rules the digits are shortened until a group fits: group 1, then a plain "2". The
    // first run cannot know the groups and takes all digits.
    for (; length > 0 && length < 10; --length) {
      const Text name(digits.substr(0, length));
      if (isNumbered_ ? byName_.contains(name) : true) {
        position_ += length;
        return MakeReference(isNumbered_ ? byName_.at(name) : 0);
      }
      if (!Has(kEcmaScript)) break;
    }
    // No group fits and the digit is not octal: ECMAScript rules make "\8" a plain 8, the others
    // fail.
    if (Peek() > u'7') {
      if (Has(kEcmaScript)) return MakeUnit(Next());
      Fail("UndefinedNumberedReference, " + ToUtf8(digits));
    }
    return MakeUnit(TakeOctal());
  }

  // \d, \w, \s, \p{..} and their opposites; nothing read where it is another escape.
  std::optional<UnicodeSet> TakeClassEscape() {
    const bool isEcma = Has(kEcmaScript);
    const char16_t c = Peek();
    if (TextView(u"dDwWsSpP").find(c) == TextView::npos) return std::nullopt;
    ++position_;
    const char16_t kind = c | 0x20;  // in small letters
    // One branch yields a temporary, so the result is a copy, and the complement below does not
    // touch the shared sets.
    UnicodeSet set = kind == u'd'   ? Digits(isEcma)
                     : kind == u'w' ? WordUnits(isEcma)
                     : kind == u's' ? Blanks(isEcma)
                                    : TakeProperty();
    if (c < u'a') set.complement();
    return set;
  }

  // {L}, {Lu}, or a block of Unicode: {IsGreek}.
  UnicodeSet TakeProperty() {
    if (!Take(u"{")) Fail("MalformedUnicodePropertyEscape");
    const size_t end = text_.find(u'}', position_);
    if (end == Text::npos) Fail("MalformedUnicodePropertyEscape");
    const Text name = text_.substr(position_, end - position_);
    const bool isBlock = name.starts_with(u"Is");
    const icu::UnicodeString value(name.data() + (isBlock ? 2 : 0),
                                   static_cast<int32_t>(name.size() - (isBlock ? 2 : 0)));
    UnicodeSet set;
    UErrorCode error = U_ZERO_ERROR;
    set.applyPropertyAlias(isBlock ? u"blk" : u"gc", value, error);
    if (U_FAILURE(error)) Fail("InvalidUnicodePropertyEscape, " + ToUtf8(name));
    // Moves on only after success, so an unknown name is reported at its start.
    position_ = end + 1;
    return set;
  }

  // The opening bracket is read.
  UnicodeSet ParseClass() {
    if (++depth_ > limits::kMaxPatternDepth) Fail("ExceededNestingDepth");
    const bool isNegative = Take(u"^");
    UnicodeSet set;
    std::optional<UnicodeSet> without;
    // A "]" in first place, also behind "^", is a member: "[]a]" holds "]" and "a".
    for (bool isFirst = true; isFirst || Peek() != u']' || AtEnd(); isFirst = false) {
      if (AtEnd()) Fail("UnterminatedBracket");
      // Subtraction, as in "[a-z-[aeiou]]". The inner call reads its own bracket, and the outer
      // one must follow at once.
      if (!isFirst && Take(u"-[")) {
        without = ParseClass();
        if (Peek() != u']') Fail("ExclusionGroupNotLast");
        break;
      }
      if (Peek() == u'\\' && position_ + 1 < text_.size()) {
        ++position_;
        if (auto escaped = TakeClassEscape()) {
          set.addAll(*escaped);
          continue;
        }
        // Not a class such as \d, so the backslash is given back for TakeClassUnit() to read.
        --position_;
      }
      const char16_t first = TakeClassUnit();
      char16_t last = first;
      // A hyphen in front of "]" is a plain character, as in "[a-]"; in front of "[" it is left
      // for the subtraction in the next round.
      if (Peek() == u'-' && Peek(1) != u']' && Peek(1) != u'[' && position_ + 1 < text_.size()) {
        ++position_;
        last = TakeClassUnit();
        if (last < first) Fail("ReversedCharacterRange");
      }
      set.add(first, last);
    }
    ++position_;
    --depth_;
    // The order matters. Ignoring case, [^a] must add "A" before the complement; afterwards, the
    // "A" in the complement would bring "a" back. Subtraction comes last, so "[^a-[b]]" lacks both
    // a and b.
    Case().Close(set);
    if (isNegative) set.complement();
    if (without) set.removeAll(*without);
    return set;
  }

  char16_t TakeClassUnit() {
    const char16_t c = Next();
    if (c != u'\\') return c;
    if (AtEnd()) Fail("UnescapedEndingBackslash");
    return TakeEscaped(Has(kEcmaScript));
  }

  NodePtr Close(NodePtr node) {
    if (!Take(u")")) Fail("InsufficientClosingParentheses");
    return node;
  }

  // Options count up to the end of the group that they stand in.
  NodePtr ParseChild(Kind kind) {
    const int32_t outer = options_;
    NodePtr node = Make(kind);
    node->children.push_back(ParseAlternation());
    // In "(a(?i)b)c" the option holds for b, and c is read with the outer options again.
    options_ = outer;
    return Close(std::move(node));
  }

  NodePtr ParseLook(bool isBehind, bool isNegative) {
    NodePtr node = ParseChild(Kind::kLook);
    node->isBehind = isBehind;
    node->isNegative = isNegative;
    return node;
  }

  NodePtr ParseCapture(int group, int balanced = kNoGroup) {
    NodePtr node = ParseChild(Kind::kCapture);
    node->group = group;
    node->balanced = balanced;
    return node;
  }

  // The opening parenthesis is read.
  NodePtr ParseGroup() {
    if (!Take(u"?")) {
      if (Has(kExplicitCapture)) return ParseChild(Kind::kSequence);
      // Counted before the content is read, so numbers follow the opening parentheses: in "((a)b)"
      // the outer group is 1 and the inner one 2.
      const int group = ++unnamed_;
      numbers_.insert(group);
      return ParseCapture(group);
    }
    return ParseSpecialGroup();
  }

  // "(?" is read. Null where it only sets options.
  NodePtr ParseSpecialGroup() {
    if (Take(u":")) return ParseChild(Kind::kSequence);
    if (Take(u">")) return ParseChild(Kind::kAtomic);
    if (Take(u"=")) return ParseLook(false, false);
    if (Take(u"!")) return ParseLook(false, true);
    // This and the next must be tried before the plain "<", which would take them for the start of
    // a name.
    if (Take(u"<=")) return ParseLook(true, false);
    if (Take(u"<!")) return ParseLook(true, true);
    if (Take(u"<")) return ParseNamed(u">");
    if (Take(u"'")) return ParseNamed(u"'");
    if (Take(u"(")) return ParseConditional();
    return ParseOptions();
  }

  // Reads "n", "-m" or "n-m" up to the closing mark. Without a name in front of the hyphen the
  // group stays kNoGroup and only m is balanced.
  [[gnu::noinline]] NodePtr ParseNamed(TextView close) {
    int group = kNoGroup, balanced = kNoGroup;
    if (Peek() != u'-') group = Define(TakeName());
    if (Take(u"-")) balanced = Find(TakeName());
    if (!Take(close)) Fail("InvalidGroupingConstruct");
    return ParseCapture(group, balanced);
  }

  // (?(1)yes|no), (?(name)yes|no), or (?(pattern)yes|no), where the pattern looks ahead unless it
  // is a group that looks elsewhere: (?(?<=a)yes|no).
  [[gnu::noinline]] NodePtr ParseConditional() {
    NodePtr node = Make(Kind::kIfCaptured);
    const size_t start = position_;
    const size_t end = std::min(text_.find(u')', start), text_.size());
    const Text name = text_.substr(start, end - start);
    const bool isNumber = !name.empty() && std::ranges::all_of(name, IsDigit);
    // Digits must name a group, else Find() fails. Other text is a group only where that name
    // exists, and a pattern otherwise; the first run cannot tell yet and reads it as a pattern.
    if (isNumber || (isNumbered_ ? byName_.contains(name) : false)) {
      node->group = Find(name);
      position_ = end + 1;
    } else {
      node->kind = Kind::kIfMatches;
      NodePtr test = Take(u"?") ? ParseSpecialGroup() : ParseLook(false, false);
      // Null means that the parentheses only set options, as in "(?(?i)a|b)", which tests nothing.
      if (!test) Fail("AlternationHasMalformedCondition");
      // Other groups, such as (?:a), are wrapped in a look, so that testing them takes no text.
      if (test->kind != Kind::kLook) {
        NodePtr look = Make(Kind::kLook);
        look->children.push_back(std::move(test));
        test = std::move(look);
      }
      node->children.push_back(std::move(test));
    }
    const int32_t outer = options_;
    node->children.push_back(ParseSequence());
    // A missing second branch becomes an empty sequence, so both branches are there for the swap
    // below. Sequences are read rather than an alternation because "|" parts the two branches
    // here.
    node->children.push_back(Take(u"|") ? ParseSequence() : Make(Kind::kSequence));
    if (Peek() == u'|') Fail("AlternationHasTooManyConditions");
    options_ = outer;
    // A negative test is turned round: "(?(?!a)b|c)" becomes "(?(?=a)c|b)".
    if (node->kind == Kind::kIfMatches && node->children[0]->isNegative) {
      node->children[0]->isNegative = false;
      std::swap(node->children[1], node->children[2]);
    }
    return Close(std::move(node));
  }

  // (?i-m) counts from here on, (?i-m:...) within.
  [[gnu::noinline]] NodePtr ParseOptions() {
    const int32_t outer = options_;
    for (bool isOn = true;;) {
      if (AtEnd()) Fail("InsufficientClosingParentheses");
      const char16_t c = Next();
      // Leaves the new options in force; the enclosing group restores its own when it ends.
      if (c == u')') return nullptr;
      if (c == u':') break;
      // A sign counts until the next one: "(?im-sx)" turns i and m on, s and x off.
      if (c == u'-' || c == u'+') {
        isOn = c == u'+';
        continue;
      }
      constexpr std::pair<char16_t, Option> kLetters[] = {{u'i', kIgnoreCase},
                                                          {u'm', kMultiline},
                                                          {u'n', kExplicitCapture},
                                                          {u's', kSingleLine},
                                                          {u'x', kIgnoreWhiteSpace}};
      // Setting this bit makes capitals small, so "(?I)" works like "(?i)".
      const auto* letter = std::ranges::find(kLetters, c | 0x20, [](auto& l) { return l.first; });
      if (letter == std::end(kLetters)) Fail("InvalidGroupingConstruct");
      options_ = isOn ? options_ | letter->second : options_ & ~letter->second;
    }
    NodePtr node = ParseChild(Kind::kSequence);
    // ParseChild() has saved and restored the options already changed above, so the earlier ones
    // must be put back here.
    options_ = outer;
    return node;
  }

  int32_t options_;
  const bool isTurkish_;
  int depth_ = 0;
  int unnamed_ = 0;
  std::set<int> numbers_;
  // In order of first appearance, on which the numbers given by NumberNames() depend.
  std::vector<Text> names_;
  std::map<Text, int> byName_;
  // False during the first run, while byName_ is still empty and must not be relied on.
  bool isNumbered_ = false;
  Syntax syntax_;
};

}  // namespace

// Throws ArgumentException where the pattern is malformed, so a returned tree comes from a pattern
// read to its end.
Syntax Parse(const Text& pattern, int32_t options, bool isTurkish) {
  return Parser(pattern, options, isTurkish).Run();
}

Text Unescape(const Text& text) { return Unescaper(text).Run(); }

}  // namespace korvo::values::regex
