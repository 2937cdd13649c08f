/*
 * Writes times as text and reads them back, both by way of patterns. StandardFormatOf() turns a
 * standard letter into a pattern, and ReadPattern() splits that into pieces, which Writer writes
 * and DateTimeReader reads. Formatting and exact reading use the one pattern asked for.
 * TryParseDateTime() instead goes through the culture's patterns, then a date in free form with
 * several forms of time, then the invariant culture's patterns, and the first that uses up the
 * whole text wins.
 */
#include "values/date_time_text.h"

#include <algorithm>

#include "common/errors.h"
#include "values/culture.h"
#include "values/date_time_reader.h"
#include "values/local_time.h"
#include "values/patterns.h"

namespace korvo::values {
namespace {

// The order here is the order of AllStandardTexts(). Each letter needs its case in
// StandardFormatOf(), which fails for others.
constexpr TextView kStandardLetters = u"dDfFgGmMoOrRstTuUyY";
// Shared by writing and reading: a letter added here needs a case in Writer and in
// DateTimeReader::TakePiece().
constexpr TextView kPatternLetters = u"yMdgHhtmsfFKz/:";

// `isInvariant` tells the caller to take names and separators from the invariant culture, too,
// since the pattern alone would still get those of the current one.
struct StandardFormat {
  Text pattern;
  bool isInvariant = false;
};

StandardFormat StandardFormatOf(char16_t letter, const DateTimeFormat& culture) {
  switch (letter) {
    case u'd':
      return {culture.shortDate};
    case u'D':
      return {culture.longDate};
    case u't':
      return {culture.shortTime};
    case u'T':
      return {culture.longTime};
    case u'f':
      return {culture.longDate + u" " + culture.shortTime};
    case u'F':
    case u'U':
      // U has the same pattern as F. The change to UTC and back is up to FormatDateTime() and
      // ParseDateTimeExact().
      return {culture.longDate + u" " + culture.longTime};
    case u'g':
      return {culture.shortDate + u" " + culture.shortTime};
    case u'G':
      return {culture.shortDate + u" " + culture.longTime};
    case u'm':
    case u'M':
      return {culture.monthDay};
    case u'y':
    case u'Y':
      return {culture.yearMonth};
    case u'o':
    case u'O':
      // T is not among the pattern letters and stands for itself, whereas the M of "GMT" below
      // would be a month without its quotes.
      return {u"yyyy-MM-ddTHH:mm:ss.fffffffK", true};
    case u'r':
    case u'R':
      return {u"ddd, dd MMM yyyy HH:mm:ss 'GMT'", true};
    case u's':
      return {u"yyyy-MM-ddTHH:mm:ss", true};
    case u'u':
      // The Z is a mere literal: the time is written as it stands, and exact reading gets no
      // offset from it.
      return {u"yyyy-MM-dd HH:mm:ss'Z'", true};
    default:
      FailInvalidFormat();
  }
}

Text OffsetText(const DateTime& time, const PatternPiece& piece) {
  if (piece.letter == u'K' && time.kind == DateTime::kUtc) return u"Z";
  if (piece.letter == u'K' && time.kind == DateTime::kUnspecified) return {};
  // Only z gets here with an unspecified time, which it takes for a local one.
  const int64_t ticks = time.kind == DateTime::kUtc ? 0 : OffsetAtLocal(time).ticks;
  // Hours and minutes come from the size alone and the sign is set in front, so half an hour west
  // is "-00:30".
  const TimeSpan offset{std::abs(ticks)};
  Text text = (ticks < 0 ? u"-" : u"+") +
              Digits(offset.Hours(), piece.letter == u'z' && piece.count == 1 ? 1 : 2);
  if (piece.letter == u'K' || piece.count > 2) text += u":" + Digits(offset.Minutes(), 2);
  return text;
}

// Writes a time piece by piece.
class Writer {
 public:
  Writer(const DateTime& time, const DateTimeFormat& format) : time_(time), format_(format) {}

  Text Write(TextView pattern) {
    const auto pieces = ReadPattern(pattern, kPatternLetters, OtherLetters::kLiteral);
    // Settled before anything is written, because the month may come before the day, as in "MMMM
    // dd". A weekday's name does not count as a day.
    hasDay_ = std::any_of(pieces.begin(), pieces.end(), [](const PatternPiece& piece) {
      return piece.letter == u'd' && piece.count < 3;
    });
    for (const PatternPiece& piece : pieces) {
      if (piece.letter == u'f' || piece.letter == u'F') {
        AppendFraction(text_, time_.TimeOfDay().ticks % kTicksPerSecond, piece);
      } else {
        text_ += piece.letter ? Field(piece) : piece.literal;
      }
    }
    // The text is moved out, so a Writer serves for one call.
    return std::move(text_);
  }

 private:
  Text Field(const PatternPiece& piece) const {
    const size_t count = piece.count;
    // Letters beyond the second change nothing: "HHH" writes what "HH" does.
    const auto number = [&](int32_t value) { return Digits(value, std::min<size_t>(count, 2)); };
    switch (piece.letter) {
      case u'y':
        return count > 2 ? Digits(time_.Year(), count) : number(time_.Year() % 100);
      case u'M':
        return count > 2 ? MonthName(count > 3) : number(time_.Month());
      case u'd':
        if (count > 2) return (count > 3 ? format_.days : format_.shortDays)[time_.DayOfWeek()];
        return number(time_.Day());
      case u'g':
        return format_.era;
      case u'H':
        return number(time_.Hour());
      case u'h':
        // Hour 0 gives 11 % 12 + 1 = 12, and hour 13 gives 24 % 12 + 1 = 1.
        return number((time_.Hour() + 11) % 12 + 1);
      case u't':
        return format_.halves[time_.Hour() / 12].substr(0, count > 1 ? Text::npos : 1);
      case u'm':
        return number(time_.Minute());
      case u's':
        return number(time_.Second());
      case u'/':
        return Repeated(format_.dateSeparator, count);
      case u':':
        return Repeated(format_.timeSeparator, count);
      case u'z':
      case u'K':
        return OffsetText(time_, piece);
    }
    FailInvalidFormat();  // for a letter of kPatternLetters that nobody writes
  }

  // Russian has "марта" beside a day and "март" alone.
  Text MonthName(bool isLong) const {
    const auto& names = isLong    ? hasDay_ ? format_.months : format_.monthsAlone
                        : hasDay_ ? format_.shortMonths
                                  : format_.shortMonthsAlone;
    return names[time_.Month() - 1];
  }

  static Text Repeated(const Text& text, size_t count) {
    Text all;
    while (count--) all += text;
    return all;
  }

  const DateTime& time_;
  const DateTimeFormat& format_;
  bool hasDay_ = false;
  Text text_;
};

}  // namespace

Text FormatDateTime(const DateTime& time, TextView format) {
  const auto culture = CultureInfo::Current()->Dates();
  // A single sign is always a standard letter, never a pattern of one piece.
  if (format.size() > 1) return Writer(time, *culture).Write(format);
  const char16_t letter = format.empty() ? u'G' : format[0];
  const StandardFormat standard = StandardFormatOf(letter, *culture);
  const auto names = standard.isInvariant ? CultureInfo::Invariant()->Dates() : culture;
  // Writer keeps a reference to the time, which is a temporary here. Making the Writer and calling
  // Write() must stay one expression.
  return Writer(letter == u'U' ? ToUniversalTime(time) : time, *names).Write(standard.pattern);
}

std::vector<Text> AllStandardTexts(const DateTime& time) {
  std::vector<Text> texts;
  for (const char16_t letter : kStandardLetters)
    texts.push_back(FormatDateTime(time, {&letter, 1}));
  return texts;
}

DateTime ParseDateTimeExact(TextView text, TextView format) {
  if (text.empty()) throw FormatException("Format_BadDateTime");
  if (format.empty()) throw FormatException("Format_BadFormatSpecifier");
  const auto culture = CultureInfo::Current()->Dates();
  StandardFormat read{Text(format)};
  if (format.size() == 1) read = StandardFormatOf(format[0], *culture);
  const auto names = read.isInvariant ? CultureInfo::Invariant()->Dates() : culture;
  // The reader only views this text, so it needs a name that lives as long as the reader.
  const Text seen = AsSeen(text);
  DateTimeReader reader(seen, *names, DateTimeReader::kExact);
  auto time = reader.Read(ReadPattern(read.pattern, kPatternLetters, OtherLetters::kLiteral));
  if (!time) throw FormatException("Format_BadDateTime");
  // The pattern of U does not say that its time is in UTC. ToLocalTime() takes an unspecified time
  // for UTC, which makes up for that.
  return format == u"U" ? ToLocalTime(*time) : *time;
}

std::optional<DateTime> TryParseDateTime(TextView typed) {
  const Text text = AsSeen(typed);
  // The reader comes by value, so each pattern starts with the whole text and empty fields
  // whatever the one before left behind.
  const auto read = [&](TextView pattern, DateTimeReader reader) {
    return reader.Read(ReadPattern(pattern, kPatternLetters, OtherLetters::kLiteral));
  };
  const auto culture = CultureInfo::Current()->Dates();
  const DateTimeReader own(text, *culture, DateTimeReader::kLenient);
  for (const char16_t letter : TextView(u"GgdfFDTtmy")) {
    if (const auto time = read(StandardFormatOf(letter, *culture).pattern, own)) return time;
  }
  // ISO forms are read here, too: of "2024-03-05T14:05+02:00" TakeDate() takes the date, "THH:mm"
  // the time, and Read() the offset.
  for (const bool weekdayFirst : {true, false}) {
    DateTimeReader reader = own;
    if (!reader.TakeDate(weekdayFirst)) continue;
    // The empty pattern is for a date with nothing behind it. Each pattern gets a copy of the
    // reader as it stands after the date.
    for (const Text& pattern :
         {Text(), culture->longTime, culture->shortTime, Text(u"HH:mm:ss.FFFFFFF"), Text(u"HH:mm"),
          Text(u"THH:mm:ss.FFFFFFF"), Text(u"THH:mm")}) {
      if (const auto time = read(pattern, reader)) return time;
    }
  }
  // No dates of numbers: whoever writes the day first means another one.
  const auto invariant = CultureInfo::Invariant()->Dates();
  const DateTimeReader everywhere(text, *invariant, DateTimeReader::kLenient);
  for (const char16_t letter : TextView(u"fFDTtmy")) {
    if (const auto time = read(StandardFormatOf(letter, *invariant).pattern, everywhere)) {
      return time;
    }
  }
  // This is the pattern of r without its "GMT". Read() then takes that word as an offset, and the
  // result becomes local time.
  return read(u"ddd, dd MMM yyyy HH:mm:ss", everywhere);
}

DateTime ParseDateTime(TextView text) {
  const auto time = TryParseDateTime(text);
  if (!time) throw FormatException("Format_BadDateTime");
  return *time;
}

}  // namespace korvo::values
