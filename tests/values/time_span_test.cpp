/*
 * Checks how a TimeSpan, a signed 64-bit tick count, is built, added, formatted and parsed. Limits
 * are probed to the tick, and failures are told apart by exception type. Formatting and parsing
 * are joined by round trips, which lean on the current culture because neither call is passed one.
 */
#include "values/time_span.h"

#include <gtest/gtest.h>

#include <cmath>

#include "common/errors.h"
#include "values/culture.h"

namespace korvo::values {
namespace {

// The range is lopsided: the shortest span lies one tick further from zero, so it has no positive
// counterpart.
constexpr TimeSpan kLongest{INT64_MAX}, kShortest{INT64_MIN};

TEST(TimeSpan, IsMadeOfPartsAndUnits) {
  const TimeSpan span = TimeSpan::FromParts(1, 2, 3, 4, 5);
  EXPECT_EQ(span.ToString(), u"1.02:03:04.0050000");
  EXPECT_EQ(TimeSpan::FromParts(1, -24, 0, 0, 0).ticks, 0);
  // The longest span ends in .4775807 seconds; 477 ms covers .4770000, leaving 5807 ticks.
  EXPECT_EQ(TimeSpan::FromParts(10'675'199, 2, 48, 5, 477).ticks, kLongest.ticks - 5807);
  EXPECT_THROW(TimeSpan::FromParts(INT32_MAX, INT32_MAX, 0, 0, 0), ArgumentOutOfRangeException);
  EXPECT_THROW(TimeSpan::FromParts(10'675'200, 0, 0, 0, 0), ArgumentOutOfRangeException);

  // This is -1.5 ticks, cut toward zero; flooring would give -2.
  EXPECT_EQ(TimeSpan::FromUnits(-0.00015, kTicksPerMillisecond).ticks, -1);
  // INT64_MAX has no exact double and rounds up to 2^63, so that value must clamp instead of
  // throwing.
  EXPECT_EQ(TimeSpan::FromUnits(0x1p63, 1), kLongest);
  EXPECT_EQ(TimeSpan::FromUnits(-0x1p63, 1), kShortest);
  EXPECT_THROW(TimeSpan::FromUnits(10'675'200, kTicksPerDay), OverflowException);
  EXPECT_THROW(TimeSpan::FromUnits(-INFINITY, 1), OverflowException);
  EXPECT_THROW(TimeSpan::FromUnits(NAN, 1), ArgumentException);

  const TimeSpan back = TimeSpan::FromParts(0, 0, -90, 0, 0);
  EXPECT_EQ(std::pair(back.Hours(), back.Minutes()), std::pair(-1, -30));
  // The exact quotient ends in .5807; the fraction is dropped at this extreme.
  EXPECT_EQ(kLongest.TotalMilliseconds(), 922'337'203'685'477.0);
}

TEST(TimeSpan, FailsWhereItOverflows) {
  EXPECT_EQ(kLongest + kShortest, TimeSpan{-1});
  EXPECT_THROW(kLongest + TimeSpan{1}, OverflowException);
  EXPECT_THROW(TimeSpan{0} - kShortest, OverflowException);
  EXPECT_THROW(kShortest.Duration(), OverflowException);
  EXPECT_THROW(kShortest.Negate(), OverflowException);
  EXPECT_EQ(kLongest.Negate().Duration(), kLongest);
}

TEST(TimeSpan, IsWrittenAndReadBack) {
  // All parts share one sign, so the text carries a single leading minus.
  const TimeSpan span = TimeSpan::FromParts(-1, -2, -3, -4, -50);
  const struct {
    TextView culture, format;
    std::string text;
  } cases[] = {
      {u"de-DE", u"c", "-1.02:03:04.0500000"},
      {u"de-DE", u"G", "-1:02:03:04,0500000"},
      {u"de-DE", u"g", "-1:2:03:04,05"},
      {u"sv-SE", u"g", "−1:2:03:04,05"},
      {u"", u"g", "-1:2:03:04.05"},
  };
  for (const auto& c : cases) {
    // The last row leaves the u"" culture current for the checks after the loop.
    CultureInfo::SetCurrent(CultureInfo::kFormats, CultureInfo::Get(Text(c.culture)));
    EXPECT_EQ(ToUtf8(span.ToString(c.format)), c.text);
    EXPECT_EQ(TimeSpan::Parse(FromUtf8(c.text)), span) << c.text;
  }
  // Custom formats write no sign, and ff and FF each restart at the first fraction digit, giving
  // 05 twice.
  EXPECT_EQ(span.ToString(u"ddd'd' h\\:mm ss.ffFF"), u"001d 2:03 04.0505");
  EXPECT_EQ(TimeSpan{}.ToString(u"g"), u"0:00:00");
  for (const TimeSpan extreme : {kLongest, kShortest}) {
    for (const TextView format : {u"c", u"g", u"G"}) {
      EXPECT_EQ(TimeSpan::Parse(extreme.ToString(format)), extreme);
    }
  }
  for (const TextView format : {u"x", u"hhh", u"HH", u"ddddddddd", u"'h", u"ffffffff"}) {
    EXPECT_THROW(span.ToString(format), FormatException) << ToUtf8(format);
  }
}

TEST(TimeSpan, ReadsDaysAndClockTimes) {
  // Field count decides meaning: a lone number is days, two or three fields start at hours, four
  // start at days.
  const std::pair<TextView, TimeSpan> cases[] = {
      {u"6", TimeSpan::FromParts(6, 0, 0, 0, 0)},
      {u" 6:12 ", TimeSpan::FromParts(0, 6, 12, 0, 0)},
      {u"6.12:14", TimeSpan::FromParts(6, 12, 14, 0, 0)},
      {u"-6:12:14.45", TimeSpan::FromParts(0, -6, -12, -14, -450)},
      {u"6:12:14:45", TimeSpan::FromParts(6, 12, 14, 45, 0)},
  };
  for (const auto& [text, span] : cases) EXPECT_EQ(TimeSpan::Parse(text), span) << ToUtf8(text);
  for (const TextView text : {u"", u"-", u"--1", u"1:", u"1:2:3:4:5", u"1.5", u"1:2.3", u"a",
                              u"1:2:3.12345678", u"1 2"}) {
    EXPECT_THROW(TimeSpan::Parse(text), FormatException) << ToUtf8(text);
  }
  // Well-formed text with a field or total out of range; the last is one tick past the longest
  // span.
  for (const TextView text : {u"24:00", u"0:60", u"0:0:60", u"10675200", u"99999999999999999999",
                              u"10675199.02:48:05.4775808"}) {
    EXPECT_THROW(TimeSpan::Parse(text), OverflowException) << ToUtf8(text);
  }
}

}  // namespace
}  // namespace korvo::values
