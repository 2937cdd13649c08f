/*
 * Builds, reads and writes lengths of time that are held as one signed 64-bit count of ticks. The
 * writers split the count into unsigned fields first and put the sign in front themselves. Parse
 * goes the other way: it cuts the text into numbers and separators, lets the separators choose the
 * fields and adds up their ticks. Results outside the 64-bit range throw, so no arithmetic here
 * may wrap unnoticed.
 */
#include "values/time_span.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "common/errors.h"
#include "values/characters.h"
#include "values/number_text.h"
#include "values/patterns.h"

namespace korvo::values {
namespace {

constexpr int64_t kMaxTicks = std::numeric_limits<int64_t>::max();
constexpr int64_t kMinTicks = std::numeric_limits<int64_t>::min();
constexpr int64_t kMaxMilliseconds = kMaxTicks / kTicksPerMillisecond;

constexpr char kTooLong[] = "Overflow_TimeSpanTooLong";

// A span without its sign, which the shortest span could not lose otherwise.
struct Parts {
  // Negating in unsigned arithmetic also works for the lowest count, which gives 2^63. The field
  // `all` has to stay declared first, since the others are computed from it in order. For -36
  // hours, days is 1 and hours is 12.
  explicit Parts(int64_t ticks)
      : all(ticks < 0 ? 0 - static_cast<uint64_t>(ticks) : static_cast<uint64_t>(ticks)) {}
  uint64_t all;
  uint64_t days = all / kTicksPerDay;
  uint64_t hours = all / kTicksPerHour % 24;
  uint64_t minutes = all / kTicksPerMinute % 60;
  uint64_t seconds = all / kTicksPerSecond % 60;
  uint64_t fraction = all % kTicksPerSecond;
};

Text MinutesAndSeconds(const Parts& parts) {
  return u":" + Digits(parts.minutes, 2) + u":" + Digits(parts.seconds, 2);
}

// One day, 2 hours, 3 minutes and 4 seconds begin as "1:2:03:04" in the short form and
// "1:02:03:04" in the long one. The long form writes days and fraction even where they are zero.
Text General(int64_t ticks, bool isLong) {
  const Parts parts(ticks);
  const auto format = CurrentNumberFormat();
  Text text = ticks < 0 ? format->negativeSign : Text();
  if (isLong || parts.days) text += Digits(parts.days, 1) + u":";
  text += Digits(parts.hours, isLong ? 2 : 1) + MinutesAndSeconds(parts);
  if (!isLong && !parts.fraction) return text;
  text += format->decimalSeparator;
  // A piece made by hand, as if a pattern had held seven letters f or F.
  AppendFraction(text, parts.fraction, {isLong ? u'f' : u'F', 7, {}});
  return text;
}

Text Custom(int64_t ticks, TextView pattern) {
  const Parts parts(ticks);
  Text text;
  for (const PatternPiece& piece : ReadPattern(pattern, u"dhmsfF", OtherLetters::kRefused)) {
    // Refuses longer runs of a letter than the field allows, so "hhh" fails while "dddddddd"
    // passes.
    const auto append = [&](uint64_t number, size_t maxCount) {
      if (piece.count > maxCount) FailInvalidFormat();
      text += Digits(number, piece.count);
    };
    switch (piece.letter) {
      case u'd':
        append(parts.days, 8);
        break;
      case u'h':
        append(parts.hours, 2);
        break;
      case u'm':
        append(parts.minutes, 2);
        break;
      case u's':
        append(parts.seconds, 2);
        break;
      case 0:
        text += piece.literal;
        break;
      case u'f':
      case u'F':
        AppendFraction(text, parts.fraction, piece);
    }
  }
  return text;
}

// The fields that a text holds, told by what stands between its numbers.
constexpr struct {
  // Each row has one field more than separators, and Parse relies on that when it indexes fields
  // by number. "1.02:03:04.5" has the separators ".::." and so the fields d, h, m, s and f.
  TextView separators, fields;
} kForms[] = {
    {u"", u"d"},         {u":", u"hm"},     {u"::", u"hms"},
    {u".:", u"dhm"},     {u".::", u"dhms"}, {u"::.", u"hmsf"},
    {u".::.", u"dhmsf"}, {u":::", u"dhms"}, {u":::.", u"dhmsf"},
};

[[noreturn]] void FailUnreadable() { throw FormatException("Format_BadTimeSpan"); }

// A fraction is filled up with zeros on the right to seven digits, which makes it a count of
// ticks: "5" becomes 5000000, half a second. More than seven digits fail instead of being rounded.
uint64_t FieldTicks(char16_t field, TextView digits) {
  if (field == u'f') {
    if (digits.size() > 7) FailUnreadable();
    Text ticks(digits);
    ticks.resize(7, u'0');
    return *ParseInt(ticks);
  }
  // The largest count holds 10675199 whole days and a bit, so the limit lets that number through.
  // Even with the other fields at their highest, the sum in Parse then stays below 10675200 days
  // and cannot wrap 64 unsigned bits.
  const auto [unit, limit] = field == u'd'   ? std::pair(kTicksPerDay, 10'675'200)
                             : field == u'h' ? std::pair(kTicksPerHour, 24)
                             : field == u'm' ? std::pair(kTicksPerMinute, 60)
                                             : std::pair(kTicksPerSecond, 60);
  const auto number = ParseInt(digits);
  if (!number || *number >= limit) throw OverflowException("Overflow_TimeSpanElementTooLarge");
  return *number * unit;
}

}  // namespace

TimeSpan TimeSpan::FromParts(int32_t days, int32_t hours, int32_t minutes, int32_t seconds,
                             int32_t milliseconds) {
  // The largest arguments stay far below 2^63 as milliseconds, so only the later step to ticks
  // could overflow, and the check stands before it.
  const int64_t all =
      (int64_t{days} * 86400 + int64_t{hours} * 3600 + int64_t{minutes} * 60 + seconds) * 1000 +
      milliseconds;
  if (std::abs(all) > kMaxMilliseconds) throw ArgumentOutOfRangeException(kTooLong);
  return {all * kTicksPerMillisecond};
}

TimeSpan TimeSpan::FromUnits(double amount, int64_t ticksPerUnit) {
  if (std::isnan(amount)) throw ArgumentException("Arg_CannotBeNaN");
  constexpr double kLimit = 0x1p63;
  const double ticks = amount * static_cast<double>(ticksPerUnit);
  if (std::abs(ticks) > kLimit) throw OverflowException(kTooLong);
  // The highest count has no double of its own and rounds to 2^63, which an int64_t cannot hold;
  // so exactly 2^63 becomes the highest count instead of an undefined cast. -2^63 fits as it is.
  return {ticks == kLimit ? kMaxTicks : static_cast<int64_t>(ticks)};
}

TimeSpan TimeSpan::Parse(TextView text) {
  const auto format = CurrentNumberFormat();
  text = Trim(text);
  const Text sign = text.starts_with(u'-') ? u"-" : format->negativeSign;
  // Every text starts with an empty sign, so without the first test a culture that has none would
  // make all spans negative.
  const bool isNegative = !sign.empty() && text.starts_with(sign);
  if (isNegative) text.remove_prefix(sign.size());

  std::vector<TextView> numbers;
  Text separators;
  while (true) {
    const size_t length = std::find_if_not(text.begin(), text.end(), IsDigit) - text.begin();
    // Also catches an empty text, two separators in a row and one at the end, as in "1:".
    if (length == 0) FailUnreadable();
    numbers.push_back(text.substr(0, length));
    text.remove_prefix(length);
    if (text.empty()) break;
    const Text& point = format->decimalSeparator;
    // The culture's separator counts only from the third number on, where a fraction can follow. A
    // plain point is always taken as itself, so "1:02:03.5" is read in a culture with a comma too.
    const bool isPoint = numbers.size() > 2 && !point.empty() && text.starts_with(point);
    separators += isPoint ? u'.' : text[0];
    text.remove_prefix(isPoint ? point.size() : 1);
  }
  const auto* form = std::find_if(std::begin(kForms), std::end(kForms),
                                  [&](const auto& f) { return f.separators == separators; });
  if (form == std::end(kForms)) FailUnreadable();

  uint64_t ticks = 0;
  for (size_t i = 0; i < numbers.size(); ++i) ticks += FieldTicks(form->fields[i], numbers[i]);
  // A negative span may be one tick longer: "-10675199.02:48:05.4775808" is the lowest count.
  if (ticks > static_cast<uint64_t>(kMaxTicks) + isNegative) throw OverflowException(kTooLong);
  return {static_cast<int64_t>(isNegative ? 0 - ticks : ticks)};
}

// The highest count is 922337203685477.5807 milliseconds, and the clamp cuts it to
// 922337203685477.
double TimeSpan::TotalMilliseconds() const {
  constexpr double kLimit = kMaxMilliseconds;
  return std::clamp(ticks / double{kTicksPerMillisecond}, -kLimit, kLimit);
}

TimeSpan TimeSpan::Duration() const {
  if (ticks == kMinTicks) throw OverflowException("Overflow_Duration");
  return {std::abs(ticks)};
}

TimeSpan TimeSpan::Negate() const {
  if (ticks == kMinTicks) throw OverflowException("Overflow_NegateTwosCompNum");
  return {-ticks};
}

// Takes sign and point from no culture. Days and fraction appear only when they are not zero: -1
// tick is "-00:00:00.0000001".
Text TimeSpan::ToString() const {
  const Parts parts(ticks);
  Text text = ticks < 0 ? u"-" : u"";
  if (parts.days) text += Digits(parts.days, 1) + u".";
  text += Digits(parts.hours, 2) + MinutesAndSeconds(parts);
  if (parts.fraction) text += u"." + Digits(parts.fraction, 7);
  return text;
}

Text TimeSpan::ToString(TextView format) const {
  if (format.empty() || format == u"c" || format == u"t" || format == u"T") return ToString();
  if (format == u"g" || format == u"G") return General(ticks, format == u"G");
  // A single letter is always a standard format, so "d" alone is refused and never reaches Custom.
  if (format.size() == 1) FailInvalidFormat();
  return Custom(ticks, format);
}

TimeSpan operator+(TimeSpan a, TimeSpan b) {
  TimeSpan sum;
  // Plain signed addition would be undefined on overflow; the builtin reports it instead.
  if (__builtin_add_overflow(a.ticks, b.ticks, &sum.ticks)) throw OverflowException(kTooLong);
  return sum;
}

TimeSpan operator-(TimeSpan a, TimeSpan b) {
  TimeSpan difference;
  if (__builtin_sub_overflow(a.ticks, b.ticks, &difference.ticks)) {
    throw OverflowException(kTooLong);
  }
  return difference;
}

}  // namespace korvo::values
