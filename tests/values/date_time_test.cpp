/*
 * Checks dates as counts of ticks, arithmetic on them, and their way into text and back. Expected
 * values come from a calendar counted by hand, from tables, and from ICU, which writes dates that
 * the parser has to read. Formatting and parsing follow the current culture, which is shared state
 * that outlives a test; hence each test that depends on a culture sets it before its first call,
 * and a new one must do so too.
 */
#include "values/date_time.h"

#include <gtest/gtest.h>
#include <unicode/smpdtfmt.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <tuple>

#include "common/errors.h"
#include "values/culture.h"
#include "values/date_time_text.h"
#include "values/local_time.h"

namespace korvo::values {
namespace {

DateTime Day(int year, int month, int day, int hour = 0) {
  return DateTime::FromParts(year, month, day, hour, 0, 0, 0);
}

// What a call fails with, or nothing.
template <typename Function>
std::string FailureOf(Function function) {
  try {
    function();
    return "";
  } catch (const Exception& failure) {
    return failure.what();
  }
}

void SetCulture(TextView name) {
  CultureInfo::SetCurrent(CultureInfo::kFormats, CultureInfo::Get(Text(name)));
}

TEST(DateTime, KnowsTheCalendar) {
  // Every day, counted on by hand.
  DateTime date;
  // These counters know nothing of ticks; DaysInMonth alone tells them where a month ends, so a
  // wrong month length soon sets them apart from the date.
  int32_t year = 1, month = 1, day = 1, dayOfYear = 1;
  // 3,652,059 days reach from 1 January 0001 to 31 December 9999: 9,999 * 365 + 2,424 leap days.
  for (int64_t number = 0; number < 3'652'059; ++number, date.ticks += kTicksPerDay) {
    if (number % 19 == 0 || year == 2000) {
      ASSERT_EQ(Day(year, month, day), date);
      ASSERT_EQ(std::tuple(date.Year(), date.Month(), date.Day(), date.DayOfYear()),
                std::tuple(year, month, day, dayOfYear));
    }
    ++dayOfYear;
    if (++day <= DateTime::DaysInMonth(year, month)) continue;
    day = 1;
    if (++month <= 12) continue;
    // The count has already stepped past 31 December, so it stands one above the length of the
    // year.
    ASSERT_EQ(dayOfYear, DateTime::IsLeapYear(year) ? 367 : 366);
    month = dayOfYear = 1;
    ++year;
  }
  EXPECT_EQ(DateTime().DayOfWeek(), 1);
  EXPECT_EQ(Day(2024, 12, 31).DayOfWeek(), 2);
  EXPECT_FALSE(DateTime::IsLeapYear(1900));
}

TEST(DateTime, AddsWhatTheCalendarAllows) {
  // A day that the new month lacks becomes the month's last one.
  EXPECT_EQ(Day(2023, 1, 31).AddMonths(1), Day(2023, 2, 28));
  EXPECT_EQ(Day(2024, 3, 31).AddMonths(-1), Day(2024, 2, 29));
  EXPECT_EQ(Day(2024, 1, 15).AddMonths(-13), Day(2022, 12, 15));
  EXPECT_EQ(Day(2024, 2, 29).AddYears(1), Day(2025, 2, 28));
  EXPECT_EQ(Day(2024, 2, 29).AddYears(4), Day(2028, 2, 29));
  EXPECT_EQ(Day(2024, 1, 1).AddUnits(1.5, kTicksPerDay), Day(2024, 1, 2, 12));
  // This is -8.64 ticks of 100 ns; the fraction is cut off, not rounded, which leaves 8.
  EXPECT_EQ(Day(2024, 1, 1).AddUnits(-1e-11, kTicksPerDay).ticks, Day(2024, 1, 1).ticks - 8);
  EXPECT_EQ(DateTime().AddUnits(3'652'058, kTicksPerDay), Day(9999, 12, 31));

  const DateTime first, last{DateTime::kMaxTicks};
  // The message tells which check refused: an amount too large for any date, or a result outside
  // the calendar. INT64_MAX added to the last date would overflow, and INT64_MIN has no positive
  // counterpart, so both have to be caught before the sum is made.
  const std::pair<std::string, std::function<void()>> failures[] = {
      {"ArgumentOutOfRange_AddValue", [&] { first.AddUnits(3'652'059, kTicksPerDay); }},
      {"ArgumentOutOfRange_AddValue", [&] { first.AddUnits(INFINITY, kTicksPerHour); }},
      {"ArgumentOutOfRange_DateArithmetic", [&] { first.AddUnits(NAN, kTicksPerDay); }},
      {"ArgumentOutOfRange_DateArithmetic", [&] { first.AddTicks(-1); }},
      {"ArgumentOutOfRange_DateArithmetic", [&] { last.AddTicks(INT64_MAX); }},
      {"ArgumentOutOfRange_DateArithmetic", [&] { last - TimeSpan{INT64_MIN}; }},
      {"ArgumentOutOfRange_DateArithmetic", [&] { first.AddMonths(-1); }},
      {"ArgumentOutOfRange_DateArithmetic", [&] { last.AddMonths(1); }},
      {"ArgumentOutOfRange_DateArithmetic", [&] { last.AddYears(1); }},
      {"ArgumentOutOfRange_DateTimeBadMonths", [&] { first.AddMonths(120'001); }},
      {"ArgumentOutOfRange_DateTimeBadYears", [&] { first.AddYears(-10'001); }},
      {"ArgumentOutOfRange_Range, 0, 999", [] { DateTime::FromParts(0, 1, 1, 0, 0, 0, -1); }},
      {"ArgumentOutOfRange_BadYearMonthDay", [] { Day(2023, 2, 29); }},
      {"ArgumentOutOfRange_BadYearMonthDay", [] { Day(10'000, 1, 1); }},
      {"ArgumentOutOfRange_BadHourMinuteSecond", [] { Day(2023, 1, 1, 24); }},
      {"ArgumentOutOfRange_Month", [] { DateTime::DaysInMonth(0, 13); }},
      {"ArgumentOutOfRange_Year", [] { DateTime::IsLeapYear(0); }},
  };
  for (const auto& [failure, function] : failures) EXPECT_EQ(FailureOf(function), failure);
}

TEST(DateTime, CountsDaysAsSpreadsheetsDo) {
  // Day 0 is 30 December 1899. The fraction is a time of day that runs forward even before it:
  // -1.25 is the day -1, 29 December, plus a quarter of a day, so 06:00.
  const std::pair<DateTime, double> cases[] = {{Day(1899, 12, 30, 12), 0.5},
                                               {Day(1899, 12, 29, 6), -1.25},
                                               {Day(1900, 1, 1), 2},
                                               {Day(100, 1, 1), -657'434},
                                               {Day(2024, 2, 29, 18), 45'351.75}};
  for (const auto& [date, days] : cases) {
    EXPECT_EQ(date.ToOADate(), days);
    EXPECT_EQ(DateTime::FromOADate(days), date);
  }
  // The first day of the calendar counts as a bare time, so its value is the time alone, and
  // reading it back gives 30 December 1899.
  EXPECT_EQ(DateTime().ToOADate(), 0);
  EXPECT_EQ(Day(1, 1, 1, 12).ToOADate(), 0.5);
  // 0.00000001 days are 0.864 milliseconds, rounded to a whole one.
  EXPECT_EQ(DateTime::FromOADate(0.00000001), Day(1899, 12, 30).AddTicks(kTicksPerMillisecond));
  EXPECT_EQ(FailureOf([] { Day(50, 1, 1).ToOADate(); }), "Arg_OleAutDateInvalid");
  for (const double days : {2'958'466.0, -657'435.0, double{NAN}}) {
    EXPECT_EQ(FailureOf([&] { DateTime::FromOADate(days); }), "Arg_OleAutDateInvalid");
  }
}

TEST(DateTimeText, IsWrittenAsACultureHasIt) {
  // Hour 0 shows the difference between h and H, and the 120 milliseconds that between f, which
  // keeps zeros, and F, which drops them.
  const DateTime time = DateTime::FromParts(2026, 3, 9, 0, 5, 7, 120);
  const struct {
    // A slash in a format stands for the culture's own separator, so dd/MM gives 09.03 in German.
    // A percent sign makes a single letter a part of a pattern instead of a standard format.
    TextView culture, format;
    std::string text;
  } cases[] = {
      {u"", u"", "03/09/2026 00:05:07"},
      {u"en-US", u"F", "Monday, March 9, 2026 12:05:07 AM"},
      {u"de-DE", u"f", "Montag, 9. März 2026 00:05"},
      {u"ru-RU", u"m", "9 марта"},
      {u"ru-RU", u"y", "март 2026 г."},
      {u"ja-JP", u"D", "2026年3月9日月曜日"},
      {u"es-ES", u"D", "lunes, 9 de marzo de 2026"},
      {u"th-TH", u"d", "9/3/2026"},
      {u"de-DE", u"r", "Mon, 09 Mar 2026 00:05:07 GMT"},
      {u"de-DE", u"o", "2026-03-09T00:05:07.1200000"},
      {u"en-US", u"%d d dd ddd dddd", "9 9 09 Mon Monday"},
      {u"en-US", u"M MM MMM MMMM|y yy yyy yyyyy", "3 03 Mar March|26 26 2026 02026"},
      {u"en-US", u"h hh H HH m s t tt", "12 12 0 00 5 7 A AM"},
      {u"en-US", u"ss.fff ss.FFFFF ss.ff", "07.120 07.12 07.12"},
      {u"en-US", u"'d' \\d \"m\" 'it\\'s' T", "d d m it's T"},
      {u"de-DE", u"dd/MM HH:mm", "09.03 00:05"},
  };
  for (const auto& c : cases) {
    SetCulture(c.culture);
    EXPECT_EQ(ToUtf8(FormatDateTime(time, c.format)), c.text) << ToUtf8(c.format);
  }
  // Without a fraction the F's write nothing and take the point before them along.
  EXPECT_EQ(FormatDateTime(Day(2026, 1, 1), u"ss.FFF"), u"00");
  EXPECT_EQ(FormatDateTime({0, DateTime::kUtc}, u"zzz K"), u"+00:00 Z");
  // An unknown letter, an open quote, a percent sign with nothing or another one behind it, a
  // backslash at the end, and eight digits of a second where seven are the most.
  for (const TextView format : {u"x", u"'d", u"d%", u"%%d", u"d\\", u"ffffffff"}) {
    EXPECT_EQ(FailureOf([&] { FormatDateTime(time, format); }), "Format_InvalidString");
  }
}

TEST(DateTimeText, IsReadBackInEveryCulture) {
  for (const auto& culture : CultureInfo::All(CultureInfo::kNeutral | CultureInfo::kSpecific)) {
    CultureInfo::SetCurrent(CultureInfo::kFormats, culture);
    for (const char16_t letter : TextView(u"dDfFgGmMoOrRstTuyY")) {
      const TextView format(&letter, 1);
      for (const DateTime& time : {Day(2026, 3, 9), Day(1999, 12, 31, 15)}) {
        const Text text = FormatDateTime(time, format);
        // Formats such as t or y leave out parts of the date, so the parsed value need not equal
        // the original; written once more, it must give the same text.
        ASSERT_EQ(FormatDateTime(ParseDateTimeExact(text, format), format), text)
            << ToUtf8(culture->Name() + u' ' + letter + u' ' + text);
      }
    }
  }
  SetCulture(u"");
}

// Names of weekdays, too, may be as short as the letters in them.
TEST(DateTimeText, IsReadInIsoFormsInEveryCulture) {
  constexpr TextView kForms[] = {
      u"yyyy-MM-dd",           u"yyyy-MM-ddTHH:mm",          u"yyyy-MM-ddTHH:mm:ss",
      u"yyyy-MM-ddTHH:mm:ssZ", u"yyyy-MM-ddTHH:mm:ss+00:00", u"yyyy-MM-ddTHH:mm:ss.ffffff",
      u"yyyy-MM-dd HH:mm:ss"};
  for (const auto& culture : CultureInfo::All(CultureInfo::kNeutral | CultureInfo::kSpecific)) {
    for (int day = 1; day <= 7; ++day) {
      for (const TextView form : kForms) {
        // The text is written in one culture and read in another, so the first has to be set anew
        // in each round.
        SetCulture(u"");
        const Text text = FormatDateTime(Day(2026, 11, day, 14), form);
        CultureInfo::SetCurrent(CultureInfo::kFormats, culture);
        const auto time = TryParseDateTime(text);
        ASSERT_TRUE(time) << ToUtf8(culture->Name() + u": " + text);
        // Only the ticks are compared, as a text with Z or an offset also says that it is UTC. The
        // form of ten characters has no time and means midnight.
        ASSERT_EQ(time->ticks, Day(2026, 11, day, form.size() > 10 ? 14 : 0).ticks);
      }
    }
  }
  SetCulture(u"");
}

using Style = icu::DateFormat::EStyle;

// How ICU writes a day in a culture, with that culture's digits or with ours.
Text WrittenByIcu(const CultureInfo& culture, const DateTime& day, Style style, bool ownDigits) {
  std::string name = ToUtf8(culture.Name());
  std::replace(name.begin(), name.end(), '-', '_');
  icu::Locale locale(name.c_str());
  UErrorCode status = U_ZERO_ERROR;
  // Some cultures count years in another calendar by default, the Thai one for instance, while
  // DateTime is Gregorian.
  locale.setKeywordValue("calendar", "gregorian", status);
  if (!ownDigits) locale.setKeywordValue("numbers", "latn", status);
  const std::unique_ptr<icu::DateFormat> format(icu::DateFormat::createDateInstance(style, locale));
  // In a time zone west of Greenwich midnight would be written as the day before.
  format->setTimeZone(*icu::TimeZone::getGMT());
  icu::UnicodeString text;
  format->format(UDate(day.ticks - DateTime::kUnixEpoch) / kTicksPerMillisecond, text);
  return {text.getBuffer(), size_t(text.length())};
}

TEST(DateTimeText, IsWrittenAndReadAsPeopleDoInEveryCulture) {
  for (const auto& culture : CultureInfo::All(CultureInfo::kNeutral | CultureInfo::kSpecific)) {
    const Text name = culture->Name();
    if (name.empty()) continue;
    CultureInfo::SetCurrent(CultureInfo::kFormats, culture);
    // In 10, 12 and a year shortened to 11 each number could be day or month, so a mixed-up order
    // gives another date instead of passing unnoticed. The day in March is read with the culture's
    // own digits, the other with Latin ones.
    for (const DateTime& day : {Day(2026, 3, 9), Day(2011, 12, 10)}) {
      const bool ownDigits = day.Month() == 3;
      for (const auto style : {Style::kShort, Style::kMedium, Style::kLong, Style::kFull}) {
        if (style == Style::kShort && name.starts_with(u"haw")) continue;  // months as "iii"
        const Text text = WrittenByIcu(*culture, day, style, ownDigits);
        ASSERT_EQ(TryParseDateTime(text), day) << ToUtf8(name + u": " + text);
      }
      Text full = WrittenByIcu(*culture, day, Style::kFull, false);
      for (const char16_t blank : {u'\u00A0', u'\u202F'}) {
        std::replace(full.begin(), full.end(), blank, u' ');
      }
      ASSERT_EQ(ToUtf8(FormatDateTime(day, u"D")), ToUtf8(full)) << ToUtf8(name);

      Text numbers = FormatDateTime(day, u"d");
      // The order of the numbers belongs to the culture, whatever stands between them. Each round
      // replaces what the one before put in, which works because none of the signs is a digit.
      for (const char16_t between : TextView(u"/.- ")) {
        const auto isBetween = [](char16_t c) { return c < u'0' || c > u'9'; };
        std::replace_if(numbers.begin(), numbers.end(), isBetween, between);
        ASSERT_EQ(TryParseDateTime(numbers), day) << ToUtf8(name + u": " + numbers);
      }
    }
  }
  SetCulture(u"");
}

TEST(DateTimeText, IsNeverReadInAnotherOrder) {
  // The culture settles the order of bare numbers, and a text that contradicts it is refused
  // instead of being turned round: 12/31/2026 is no date in German. A month's name frees the
  // order. In Spanish mar is Tuesday or March, and the rest of the text decides.
  const struct {
    TextView culture, text;
    std::string date;  // empty where none is meant for sure
  } cases[] = {
      {u"en-US", u"March 9, 2026", "2026-03-09"},
      {u"en-US", u"Mon Mar 9 2026 3:05 PM", "2026-03-09"},
      {u"en-US", u"9 March 2026", "2026-03-09"},
      {u"en-US", u"Tue March 9, 2026", ""},  // it was a Monday
      {u"en-US", u"12 March", std::to_string(ToLocalTime(UtcNow()).Year()) + "-03-12"},
      {u"en-US", u"March 2026", "2026-03-01"},
      {u"de-DE", u"12 March", ""},
      {u"en-GB", u"9 Sep 26", "2026-09-09"},
      {u"en-CA", u"Sept 9, 2026", "2026-09-09"},
      {u"en-GB", u"03/09/2026 15:05", "2026-09-03"},
      {u"de-DE", u"09/03/2026", "2026-03-09"},
      {u"de-DE", u"Mo, 9. März 2026 15:05", "2026-03-09"},
      {u"de-DE", u"12/31/2026", ""},
      {u"de-DE", u"2026/03/09T15:05", "2026-03-09"},
      {u"fr-FR", u"lundi 9 mars 2026", "2026-03-09"},
      {u"fr-FR", u"9 jui 2026", ""},  // June or July
      {u"es-ES", u"mar 9 junio 2026", "2026-06-09"},
      {u"es-ES", u"9 mar 2026", "2026-03-09"},
      {u"fi-FI", u"maanantaina 9. maaliskuuta 2026", "2026-03-09"},
      {u"tr-TR", u"6 MAYIS 2026", "2026-05-06"},
      {u"ar-EG", u"9/3/2026", "2026-03-09"},
      {u"sv-SE", u"26-03-09", "2026-03-09"},
      {u"sv-SE", u"09/03/2026", ""},
      {u"en-US", u"9:3:2026", ""},
      {u"en-US", u"3/9/126", ""},
      {u"en-US", u"3/9/2026/1", ""},
      {u"en-US", u"9 March May 2026", ""},
  };
  for (const auto& c : cases) {
    SetCulture(c.culture);
    const auto time = TryParseDateTime(c.text);
    EXPECT_EQ(time ? ToUtf8(FormatDateTime(*time, u"yyyy-MM-dd")) : "", c.date) << ToUtf8(c.text);
  }
  SetCulture(u"fi-FI");
  // By itself the weekday has its basic form; the text above has maanantaina, as it stands beside
  // a date.
  EXPECT_EQ(FormatDateTime(Day(2026, 3, 9), u"dddd"), u"maanantai");
}

TEST(DateTimeText, IsReadByPatternOrFreely) {
  SetCulture(u"en-US");
  const auto written = [](const DateTime& time) { return ToUtf8(FormatDateTime(time, u"o")); };
  // 12 a is midnight. A fraction asked for with F may be missing along with its point. A time with
  // an offset is turned into UTC: 12:00+02:00 becomes 10:00.
  const struct {
    TextView text, format;
    std::string time;
  } exact[] = {
      {u"20240229", u"yyyyMMdd", "2024-02-29T00:00:00.0000000"},
      {u"1:05 pm 3/9/26", u"h:mm tt M/d/yy", "2026-03-09T13:05:00.0000000"},
      {u"12 a 1/1/1970", u"h t d/M/yyyy", "1970-01-01T00:00:00.0000000"},
      {u"2024-01-01 .5", u"yyyy-MM-dd .FFF", "2024-01-01T00:00:00.5000000"},
      {u"2024-01-01 ", u"yyyy-MM-dd .FFF", "2024-01-01T00:00:00.0000000"},
      {u"2024-01-01T12:00:00+02:00", u"yyyy-MM-ddTHH:mm:ssK", "2024-01-01T10:00:00.0000000+00:00"},
  };
  for (const auto& c : exact) {
    EXPECT_EQ(written(ParseDateTimeExact(c.text, c.format)), c.time) << ToUtf8(c.text);
  }
  // Each pair breaks a rule of exact reading, among them too few digits, a day that does not
  // exist, blanks that the format lacks, an hour out of range and a weekday that does not match.
  const std::pair<TextView, TextView> unlike[] = {{u"2024-2-29", u"yyyy-MM-dd"},
                                                  {u"2023-02-29", u"yyyy-MM-dd"},
                                                  {u" 2024", u"yyyy"},
                                                  {u"2024 ", u"yyyy"},
                                                  {u"24:00", u"HH:mm"},
                                                  {u"13:00", u"hh:mm"},
                                                  {u"Tue 2026-03-09", u"ddd yyyy-MM-dd"},
                                                  {u"1 2", u"d dd"},
                                                  {u"1.2", u"s.ff"},
                                                  {u"", u"d"}};
  for (const auto& [text, format] : unlike) {
    EXPECT_EQ(FailureOf([&, t = text, f = format] { ParseDateTimeExact(t, f); }),
              "Format_BadDateTime")
        << ToUtf8(text);
  }
  EXPECT_EQ(FailureOf([] { ParseDateTimeExact(u"1", u""); }), "Format_BadFormatSpecifier");

  // 13:05-01:30 lies behind UTC, so the 1:30 are added and give 14:35.
  const std::pair<TextView, std::string> free[] = {
      {u"3/9/2026", "2026-03-09T00:00:00.0000000"},
      {u" 03/09/26  1:05 pm ", "2026-03-09T13:05:00.0000000"},
      {u"monday, march 9, 2026", "2026-03-09T00:00:00.0000000"},
      {u"2026-03-09", "2026-03-09T00:00:00.0000000"},
      {u"2026-03-09 13:05:07.123456", "2026-03-09T13:05:07.1234560"},
      {u"2026-03-09T13:05:07Z", "2026-03-09T13:05:07.0000000+00:00"},
      {u"2026-03-09 13:05-01:30", "2026-03-09T14:35:00.0000000+00:00"},
      {u"Mon, 09 Mar 2026 00:05:07 GMT", "2026-03-09T00:05:07.0000000+00:00"},
  };
  for (const auto& [text, time] : free)
    EXPECT_EQ(written(ParseDateTime(text)), time) << ToUtf8(text);
  // Midnight at +05:00 on the first day would be 19:00 on the day before it in UTC, which no
  // DateTime can hold, and twenty digits are more than 64 bits take.
  for (const TextView text : {u"", u"noon", u"31.12.2026", u"2026-13-01", u"0001-01-01 00:00+05:00",
                              u"99999999999999999999", u"2026-03-09x"}) {
    EXPECT_EQ(FailureOf([&] { ParseDateTime(text); }), "Format_BadDateTime") << ToUtf8(text);
  }
}

}  // namespace
}  // namespace korvo::values
