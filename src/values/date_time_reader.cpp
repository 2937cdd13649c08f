#include "values/date_time_reader.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "values/characters.h"
#include "values/local_time.h"

namespace korvo::values {
namespace {

// Letter case does not matter, nor does it whether a blank allows a line to break.
UChar32 Folded(char16_t c) { return IsBlank(c) ? u' ' : u_foldCase(c, U_FOLD_CASE_DEFAULT); }

bool StartsWith(TextView text, TextView word) {
  return text.size() >= word.size() &&
         std::equal(word.begin(), word.end(), text.begin(),
                    [](char16_t a, char16_t b) { return Folded(a) == Folded(b); });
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

std::optional<DateTime> DateTimeReader::Read(const std::vector<PatternPiece>& pattern) {
  for (size_t i = 0; i < pattern.size(); ++i) {
    TextView literal = pattern[i].literal;
    // The point before a fraction is missing where the fraction is.
    const bool hasOptionalPoint =
        literal.ends_with(u'.') && i + 1 < pattern.size() && pattern[i + 1].letter == u'F';
    if (hasOptionalPoint) literal.remove_suffix(1);
    if (pattern[i].letter ? !TakePiece(pattern[i]) : !TakeLiteral(literal)) return std::nullopt;
    if (hasOptionalPoint && !TakeWord(u".")) ++i;
  }
  if (isLenient_) {
    SkipBlanks();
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
      if (count < 3) return TakeNumber(month_, count, 12);
      return TakeName(
          month_, 1,
          {&format_.months, &format_.monthsAlone, &format_.shortMonths, &format_.shortMonthsAlone});
    case u'd':
      if (count < 3) return TakeNumber(day_, count, 31);
      return TakeName(weekday_, 0, {&format_.days, &format_.shortDays});
    case u'g':
      return TakeWord(format_.era);
    case u'H':
      return TakeNumber(hour_, count, 23);
    case u'h':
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
    default:
      return TakeOffset() || piece.letter == u'K';
  }
}

bool DateTimeReader::TakeLiteral(TextView literal) {
  if (!isLenient_) return TakeWord(literal);
  for (const char16_t c : literal) {
    SkipBlanks();
    if (!IsBlank(c) && !TakeWord({&c, 1})) return false;
  }
  return true;
}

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
  const size_t most = count < 3 ? 2 : std::max<size_t>(count, 4);
  int32_t year = 0;
  size_t digits = 0;
  for (; digits < most && digits < text_.size() && IsDigit(text_[digits]); ++digits) {
    if (year > 9999) return false;
    year = year * 10 + text_[digits] - u'0';
  }
  text_.remove_prefix(digits);
  const bool isShort = count < 3 || (isLenient_ && digits == 2);
  return digits >= (isShort ? 1 : count) && Set(year_, isShort ? FullYear(year) : year);
}

bool DateTimeReader::TakeFraction(const PatternPiece& piece) {
  constexpr size_t kMost = 7;
  const size_t most = isLenient_ ? kMost : std::min(piece.count, kMost);
  int32_t ticks = 0;
  size_t digits = 0;
  for (size_t i = 0; i < kMost; ++i) {
    const bool isThere = i == digits && i < most && i < text_.size() && IsDigit(text_[i]);
    ticks = ticks * 10 + (isThere ? text_[i] - u'0' : 0);
    digits += isThere;
  }
  text_.remove_prefix(digits);
  const size_t fewest = piece.letter == u'F' ? 0 : isLenient_ ? 1 : piece.count;
  return digits >= fewest && Set(fraction_, ticks);
}

// The longest name that fits: "Mai" may begin another one.
bool DateTimeReader::TakeName(Field& field, int32_t first,
                              const std::vector<const std::vector<Text>*>& lists) {
  size_t longest = 0;
  int32_t index = 0;
  for (const auto* names : lists) {
    for (size_t i = 0; i < names->size(); ++i) {
      const Text& name = (*names)[i];
      if (name.size() <= longest || !StartsWith(text_, name)) continue;
      longest = name.size();
      index = static_cast<int32_t>(i);
    }
  }
  text_.remove_prefix(longest);
  return longest > 0 && Set(field, first + index);
}

bool DateTimeReader::TakeHalf(size_t count) {
  const Text &morning = format_.halves[0], &afternoon = format_.halves[1];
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
  if (!TakeNumber(hours, 1, 14)) return false;
  const bool hasMinutes = TakeWord(u":") || (!text_.empty() && IsDigit(text_[0]));
  if (hasMinutes && !TakeNumber(minutes, 2, 59)) return false;
  const int64_t ticks = *hours * kTicksPerHour + minutes.value_or(0) * kTicksPerMinute;
  offset_ = isWest ? -ticks : ticks;
  return true;
}

bool DateTimeReader::TakeWord(TextView word) {
  if (!StartsWith(text_, word)) return false;
  text_.remove_prefix(word.size());
  return true;
}

void DateTimeReader::SkipBlanks() {
  while (!text_.empty() && IsBlank(text_[0])) text_.remove_prefix(1);
}

std::optional<DateTime> DateTimeReader::Moment() {
  if (!year_) {
    const DateTime today = ToLocalTime(UtcNow());
    year_ = today.Year();
    if (!month_ && !day_) {
      month_ = today.Month();
      day_ = today.Day();
    }
  }
  const int32_t month = month_.value_or(1), day = day_.value_or(1);
  int32_t hour = hour_.value_or(0);
  if (half_ && hour <= 12) hour = hour % 12 + *half_ * 12;
  if (*year_ < 1 || *year_ > 9999 || month < 1 || day < 1) return std::nullopt;
  if (day > DateTime::DaysInMonth(*year_, month)) return std::nullopt;

  DateTime time =
      DateTime::FromParts(*year_, month, day, hour, minute_.value_or(0), second_.value_or(0), 0);
  time.ticks += fraction_.value_or(0);
  if (weekday_ && *weekday_ != time.DayOfWeek()) return std::nullopt;
  if (!offset_) return time;
  const int64_t utc = time.ticks - *offset_;
  if (utc < 0 || utc > DateTime::kMaxTicks) return std::nullopt;
  return ToLocalTime({utc, DateTime::kUtc});
}

}  // namespace korvo::values
