/*
 * Reads a date and time from the front of a text to its end. The methods cut what they take from
 * text_ and keep numbers and names in fields, of which Moment() makes one time once the text is
 * used up. Read() follows the pieces of a pattern; TakeDate() finds a date without one and leaves
 * the time behind it to Read(). A method that fails may already have cut the text or set a field,
 * so another attempt needs a fresh copy of the reader. The text and the format must outlive the
 * reader, which only refers to them.
 */
#include "values/date_time_reader.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <utility>

#include "values/characters.h"
#include "values/local_time.h"

namespace korvo::values {
namespace {

bool IsUnseen(UChar32 c) { return u_hasBinaryProperty(c, UCHAR_DEFAULT_IGNORABLE_CODE_POINT); }

// Letter case does not matter, nor which kind of blank, apostrophe, digit or Turkish i it is.
UChar32 Folded(char16_t c) {
  if (c == u'’') return u'\'';
  if (c == u'İ' || c == u'ı') return u'i';
  if (u_isdigit(c)) return u'0' + u_charDigitValue(c);
  return IsBlank(c) ? u' ' : u_foldCase(c, U_FOLD_CASE_DEFAULT);
}

// How much of the text the word takes; nothing where the text begins with something else.
std::optional<size_t> LengthOf(TextView word, TextView text) {
  // An empty word, or one of unseen signs alone, fits everywhere with length 0. A caller that
  // loops must therefore check that the text got shorter.
  size_t length = 0;
  for (const char16_t c : word) {
    if (IsUnseen(c)) continue;
    if (length == text.size() || Folded(text[length]) != Folded(c)) return std::nullopt;
    ++length;
  }
  return length;
}

// What may stand between the parts of a date. A colon stands in times.
bool IsBetween(char16_t c) { return IsBlank(c) || (u_ispunct(c) && c != u':'); }

// "T14:05", though "T" is short for Tuesday in Estonian.
bool BeginsIsoTime(TextView text) {
  return text.size() > 1 && Folded(text[0]) == u't' && IsDigit(text[1]);
}

// A field may stand in a text twice, but must not tell two things.
bool Set(std::optional<int32_t>& field, int32_t value) {
  if (field && *field != value) return false;
  field = value;
  return true;
}

// The century that makes a year of two digits one from 1950 to 2049.
int32_t FullYear(int32_t year) { return year + (year < 50 ? 2000 : 1900); }

}  // namespace

Text AsSeen(TextView text) {
  Text seen;
  for (size_t i = 0; i < text.size();) {
    const char32_t c = NextCodePoint(text, i);
    // A digit that needs two UTF-16 units becomes one here, so the reader can test and count
    // digits unit by unit.
    if (u_isdigit(c)) {
      seen += static_cast<char16_t>(u'0' + u_charDigitValue(c));
    } else if (!IsUnseen(c)) {
      AppendCodePoint(seen, c);
    }
  }
  return seen;
}

// Succeeds only when the pieces use up the text, so a pattern for a date alone does not pass for a
// date with a time behind it.
std::optional<DateTime> DateTimeReader::Read(const std::vector<PatternPiece>& pattern) {
  for (size_t i = 0; i < pattern.size(); ++i) {
    TextView literal = pattern[i].literal;
    // The point before a fraction is missing where the fraction is.
    const bool hasOptionalPoint =
        literal.ends_with(u'.') && i + 1 < pattern.size() && pattern[i + 1].letter == u'F';
    if (hasOptionalPoint) literal.remove_suffix(1);
    if (pattern[i].letter ? !TakePiece(pattern[i]) : !TakeLiteral(literal)) return std::nullopt;
    // Without the point the fraction's piece is skipped as well: "14:05:06" fits
    // "HH:mm:ss.FFFFFFF", and fraction_ stays unset, which counts as 0.
    if (hasOptionalPoint && !TakeWord(u".")) ++i;
  }
  if (isLenient_) {
    SkipBlanks();
    // An offset is looked for only behind an hour and only if the pattern has read none. Any other
    // text here ends the attempt.
    if (hour_ && !offset_ && !text_.empty() && !TakeOffset()) return std::nullopt;
    SkipBlanks();
  }
  return text_.empty() ? Moment() : std::nullopt;
}

bool DateTimeReader::TakePiece(const PatternPiece& piece) {
  if (isLenient_) SkipBlanks();
  const size_t count = piece.count;
  switch (piece.letter) {
    case u'y':
      return TakeYear(count);
    case u'M':
      return count < 3 ? TakeNumber(month_, count, 12) : TakeMonthName();
    case u'd':
      return count < 3 ? TakeNumber(day_, count, 31) : TakeWeekday();
    case u'g':
      return TakeWord(format_.era);
    case u'H':
      return TakeNumber(hour_, count, 23);
    case u'h':
      // Hours of half a day count as morning until a half is read, so "12:30" under "hh:mm" is
      // 00:30. A half that stood in front of the hour is kept.
      if (!half_) half_ = 0;
      return TakeNumber(hour_, count, 12);
    case u't':
      return TakeHalf(count);
    case u'm':
      return TakeNumber(minute_, count, 59);
    case u's':
      return TakeNumber(second_, count, 59);
    case u'f':
    case u'F':
      return TakeFraction(piece);
    case u'/':
      return TakeWord(format_.dateSeparator) || TakeWord(u"/");
    case u':':
      return TakeWord(format_.timeSeparator) || TakeWord(u":");
    case u'z':
      return TakeOffset();
    case u'K':
      TakeOffset();  // there may be none
      return true;
  }
  return false;
}

bool DateTimeReader::TakeLiteral(TextView literal) {
  if (!isLenient_) return TakeWord(literal);
  // A blank in the literal demands nothing, and blanks in the text may precede each sign: ", "
  // fits "," as well as " ,".
  for (const char16_t c : literal) {
    SkipBlanks();
    if (!IsBlank(c) && !TakeWord({&c, 1})) return false;
  }
  return true;
}

// Takes at most two digits, so that "0530" can be read as two numbers. Only the upper limit is
// checked here; a month or day of 0 is left to Moment().
bool DateTimeReader::TakeNumber(Field& field, size_t count, int32_t last) {
  const size_t fewest = isLenient_ ? 1 : std::min<size_t>(count, 2);
  int32_t number = 0;
  size_t digits = 0;
  for (; digits < 2 && digits < text_.size() && IsDigit(text_[digits]); ++digits) {
    number = number * 10 + text_[digits] - u'0';
  }
  text_.remove_prefix(digits);
  return digits >= fewest && number <= last && Set(field, number);
}

bool DateTimeReader::TakeYear(size_t count) {
  // "yy" takes up to 2 digits, "yyyy" up to 4 and "yyyyy" up to 5.
  const size_t most = count < 3 ? 2 : std::max<size_t>(count, 4);
  int32_t year = 0;
  size_t digits = 0;
  for (; digits < most && digits < text_.size() && IsDigit(text_[digits]); ++digits) {
    // Stops before a sixth digit that counts, so a long run of y cannot overflow the number.
    if (year > 9999) return false;
    year = year * 10 + text_[digits] - u'0';
  }
  text_.remove_prefix(digits);
  // Two digits beside nothing but a month's name are a day.
  if (isLenient_ && digits < 3 && !day_) return false;
  // Leniently, "49" under "yyyy" is 2049 and "50" is 1950, while exactly "yyyy" wants four digits.
  const bool isShort = count < 3 || (isLenient_ && digits == 2);
  return digits >= (isShort ? 1 : count) && Set(year_, isShort ? FullYear(year) : year);
}

bool DateTimeReader::TakeFraction(const PatternPiece& piece) {
  constexpr size_t kMost = 7;
  const size_t most = isLenient_ ? kMost : std::min(piece.count, kMost);
  int32_t ticks = 0;
  size_t digits = 0;
  // Runs through seven places whatever the text has, filling up with zeros: "25" gives 2500000
  // ticks, a quarter of a second. After the first sign that is no digit, i runs ahead of `digits`
  // and nothing more is taken.
  for (size_t i = 0; i < kMost; ++i) {
    const bool isThere = i == digits && i < most && i < text_.size() && IsDigit(text_[i]);
    ticks = ticks * 10 + (isThere ? text_[i] - u'0' : 0);
    digits += isThere;
  }
  text_.remove_prefix(digits);
  const size_t fewest = piece.letter == u'F' ? 0 : isLenient_ ? 1 : piece.count;
  return digits >= fewest && Set(fraction_, ticks);
}

// An index means the same month in all four lists, so they must run in parallel.
bool DateTimeReader::TakeMonthName() {
  return TakeName(
      month_, 1,
      {&format_.months, &format_.monthsAlone, &format_.shortMonths, &format_.shortMonthsAlone});
}

bool DateTimeReader::TakeWeekday() {
  return TakeName(weekday_, 0, {&format_.days, &format_.otherDays, &format_.shortDays});
}

// The longest name that fits: "Mai" may begin another one.
bool DateTimeReader::TakeName(Field& field, int32_t first,
                              const std::vector<const std::vector<Text>*>& lists) {
  size_t longest = 0;
  int32_t index = 0;
  for (const auto* names : lists) {
    for (size_t i = 0; i < names->size(); ++i) {
      TextView name = (*names)[i];
      // Dzongkha calls March "3" for short, which is no name to anybody who reads a date.
      if (isLenient_ && std::ranges::all_of(name, u_isdigit)) continue;
      auto length = LengthOf(name, text_);
      // Few people set the point of a short name.
      if (!length && isLenient_ && name.ends_with(u'.')) {
        name.remove_suffix(1);
        length = LengthOf(name, text_);
      }
      // Of equally long names the first one found stays, and an empty name never wins.
      if (length.value_or(0) <= longest) continue;
      longest = *length;
      index = static_cast<int32_t>(i);
    }
  }
  text_.remove_prefix(longest);
  return longest > 0 && Set(field, first + index);
}

bool DateTimeReader::TakeHalf(size_t count) {
  const Text &morning = format_.halves[0], &afternoon = format_.halves[1];
  // A piece for the hour may have put 0 here as its default, and Set() would then refuse the
  // afternoon.
  half_.reset();
  if (count > 1) return TakeName(half_, 0, {&format_.halves});
  half_ = TakeWord(morning.substr(0, 1)) ? 0 : 1;
  return half_ == 0 || TakeWord(afternoon.substr(0, 1));
}

// "Z", "GMT", "+1", "+01:00" or "+0100".
bool DateTimeReader::TakeOffset() {
  if (TakeWord(u"Z") || TakeWord(u"GMT")) {
    offset_ = 0;
    return true;
  }
  const bool isWest = text_.starts_with(u'-');
  if (!isWest && !text_.starts_with(u'+')) return false;
  text_.remove_prefix(1);
  Field hours, minutes;
  // The hours take two digits where there are two: "+0530" gives 5 and leaves "30" for the
  // minutes.
  if (!TakeNumber(hours, 1, 14)) return false;
  const bool hasMinutes = TakeWord(u":") || (!text_.empty() && IsDigit(text_[0]));
  if (hasMinutes && !TakeNumber(minutes, 2, 59)) return false;
  const int64_t ticks = *hours * kTicksPerHour + minutes.value_or(0) * kTicksPerMinute;
  offset_ = isWest ? -ticks : ticks;
  return true;
}

bool DateTimeReader::TakeWord(TextView word) {
  const auto length = LengthOf(word, text_);
  if (!length) return false;
  text_.remove_prefix(*length);
  return true;
}

void DateTimeReader::SkipBlanks() {
  while (!text_.empty() && IsBlank(text_[0])) text_.remove_prefix(1);
}

// With `weekdayFirst`, a text that does not begin with a weekday is refused at once. Signs, date
// words and weekdays behind the date are taken along, so that Read() starts at the time.
bool DateTimeReader::TakeDate(bool weekdayFirst) {
  SkipBlanks();
  if (weekdayFirst && !TakeWeekday()) return false;
  std::vector<Number> numbers;
  // Three numbers make a date, or two beside a month's name. Each turn takes something or returns,
  // so the loop ends.
  while (numbers.size() + month_.has_value() < 3) {
    if (text_.empty() && month_ && numbers.size() == 1) break;  // a day of this year, or a month
    // A name may begin with a digit, like "3月", or with a word: "במרץ" is "in March".
    if (TakeBetween() || (!month_ && TakeTypedMonth())) continue;
    Number number{};
    for (; number.digits < text_.size() && IsDigit(text_[number.digits]); ++number.digits) {
      // A fifth digit in a row is no part of a date.
      if (number.digits == 4) return false;
      number.value = number.value * 10 + text_[number.digits] - u'0';
    }
    text_.remove_prefix(number.digits);
    if (number.digits > 0) {
      numbers.push_back(number);
    } else if (!TakeDateWord() && !TakeWeekday()) {  // "日" is Sunday, too
      return false;
    }
  }
  while (TakeBetween() || TakeDateWord() || (!BeginsIsoTime(text_) && TakeWeekday())) continue;
  return SetDate(numbers);
}

// A name that ends within a word is not all that was typed: "Sept" where the culture writes "Sep".
bool DateTimeReader::TakeTypedMonth() {
  const TextView text = text_;
  // A name that stops at the end of a word is final.
  if (TakeMonthName() && (text_.empty() || !u_isalpha(text_[0]))) return true;
  const TextView behind = std::exchange(text_, text);
  const Field named = std::exchange(month_, {});
  // The second attempt starts again at the front of the word and counts only if it gets further.
  // For "Sept", "Sep" takes three letters and leaves "t"; as the beginning of "September" the word
  // takes all four.
  if (TakeShortenedMonth() && text_.size() < behind.size()) return true;
  text_ = behind;
  month_ = named;
  return month_.has_value();
}

// A word that begins the name of one month alone.
bool DateTimeReader::TakeShortenedMonth() {
  size_t length = 0;
  while (length < text_.size() && u_isalpha(text_[length])) ++length;
  const TextView word = text_.substr(0, length);
  if (length < 3) return false;
  Field found;
  // Here the typed word is the one that must fit the front of the name, the reverse of TakeName().
  // Both lists are indexed together and must be equally long.
  for (int32_t i = 0; i < std::ssize(format_.months); ++i) {
    if (!LengthOf(word, format_.months[i]) && !LengthOf(word, format_.monthsAlone[i])) continue;
    // French "jui" begins both "juin" and "juillet" and is refused, while "juil" is clear.
    if (found) return false;
    found = i + 1;
  }
  if (!found) return false;
  text_.remove_prefix(length);
  month_ = found;
  return true;
}

bool DateTimeReader::TakeBetween() {
  if (text_.empty() || !IsBetween(text_[0])) return false;
  text_.remove_prefix(1);
  return true;
}

bool DateTimeReader::TakeDateWord() {
  const size_t before = text_.size();
  return std::ranges::any_of(format_.dateWords, [&](const Text& word) {
    return TakeWord(word) && text_.size() < before;  // a word may be a sign that nobody sees
  });
}

// Gives the numbers their meaning by position. TakeDate() comes here with at least one number, on
// which numbers[0] and numbers.back() rely.
bool DateTimeReader::SetDate(const std::vector<Number>& numbers) {
  Text order;
  for (const PatternPiece& piece : ReadPattern(format_.shortDate, u"dMy", OtherLetters::kLiteral)) {
    // Each letter counts once, where it first stands: "MM/dd/yyyy" gives "Mdy", so "03/04/24" is
    // March 4, 2024.
    if (piece.letter && order.find(piece.letter) == Text::npos) order += piece.letter;
  }
  if (numbers[0].digits > 2) order = u"yMd";
  if (month_) {
    // The name has settled the month, so only day and year are left. "5 March 2024" is read as
    // "dy" in every culture, and "2024 March 5" as "yd" through the line above.
    std::erase(order, u'M');
    if (numbers.back().digits > 2) order = u"dy";
    if (numbers.size() == 1) order = numbers[0].digits > 2 ? u"y" : u"d";
  }
  // A short date that lacks one of the three letters cannot explain three numbers.
  if (order.size() != numbers.size()) return false;
  for (size_t i = 0; i < numbers.size(); ++i) {
    const auto [value, digits] = numbers[i];
    const bool isYear = order[i] == u'y';
    if (isYear ? digits != 2 && digits != 4 : digits > 2) return false;
    Field& field = isYear ? year_ : order[i] == u'M' ? month_ : day_;
    // Values go in unchecked, so a month of 13 gets this far and is refused by Moment().
    field = isYear && digits == 2 ? FullYear(value) : value;
  }
  return true;
}

std::optional<DateTime> DateTimeReader::Moment() {
  if (!year_) {
    const DateTime today = ToLocalTime(UtcNow());
    year_ = today.Year();
    // A time alone means today. With a month or a day given, only the year is today's.
    if (!month_ && !day_) {
      month_ = today.Month();
      day_ = today.Day();
    }
  }
  // What is still missing becomes the first: "March 2024" is March 1.
  const int32_t month = month_.value_or(1), day = day_.value_or(1);
  int32_t hour = hour_.value_or(0);
  // 12 in the morning becomes 0, 12 in the afternoon stays 12, and 5 becomes 17. An hour above 12
  // already tells the half and is left as it is.
  if (half_ && hour <= 12) hour = hour % 12 + *half_ * 12;
  // The month must be known to be in range before its days are asked for.
  if (*year_ < 1 || *year_ > 9999 || month < 1 || month > 12 || day < 1) return std::nullopt;
  if (day > DateTime::DaysInMonth(*year_, month)) return std::nullopt;

  DateTime time =
      DateTime::FromParts(*year_, month, day, hour, minute_.value_or(0), second_.value_or(0), 0);
  time.ticks += fraction_.value_or(0);
  // A weekday adds nothing to the date but must agree with it.
  if (weekday_ && *weekday_ != time.DayOfWeek()) return std::nullopt;
  if (!offset_) return time;
  // Offsets are positive to the east: 14:05+02:00 is 12:05 in UTC. At the ends of the calendar,
  // this can fall outside it.
  const int64_t utc = time.ticks - *offset_;
  if (utc < 0 || utc > DateTime::kMaxTicks) return std::nullopt;
  return ToLocalTime({utc, DateTime::kUtc});
}

}  // namespace korvo::values
