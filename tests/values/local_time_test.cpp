/*
 * Checks conversions between UTC and local time in several time zones, against offsets computed by
 * a Python script, against fixed dates and against one another. The zone is process-wide state
 * taken from TZ, so a test has to enter its zone before it converts anything. Clock readings are
 * built without conversion and then passed through the functions under test. The zone object's own
 * yearly period is finally held against the free functions, half hour by half hour.
 */
#include "values/local_time.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <map>
#include <string>
#include <vector>

#include "common/errors.h"
#include "values/date_time_text.h"
#include "values/time_zone.h"

namespace korvo::values {
namespace {

// Moves the machine into another time zone for one test.
class Zones : public testing::Test {
 protected:
  static void Enter(const char* zone) {
    setenv("TZ", zone, 1);
    // Has to follow setenv, so that what is read anew comes from the new TZ.
    LocalTimeZone::Forget();
  }
  // Leaves UTC behind, whatever zone the process had before the test.
  void TearDown() override { Enter("UTC"); }
};

struct Change {
  // Half hours since the Unix epoch; offset is in seconds.
  int64_t halfHour = 0;
  int offset = 0, isDaylight = 0;
};

std::map<std::string, std::vector<Change>> ChangesOf(const std::string& zones) {
  // The path is relative, so the test has to run in the directory that holds tests.
  FILE* python = popen(("python3 tests/values/zone_changes.py " + zones).c_str(), "r");
  std::map<std::string, std::vector<Change>> changes;
  char zone[64];
  Change c;
  // The width 63 leaves room for the closing zero in zone. Reading stops at the end or at the
  // first line without all four fields.
  while (fscanf(python, "%63s %ld %d %d", zone, &c.halfHour, &c.offset, &c.isDaylight) == 4) {
    changes[zone].push_back(c);
  }
  pclose(python);
  return changes;
}

TEST_F(Zones, AgreeWithPythonAndComeBackFromLocalTime) {
  const auto zones = ChangesOf("Europe/Berlin Europe/Dublin Australia/Lord_Howe Australia/Sydney");
  // Without this, a script that printed nothing would let the loops pass unrun.
  ASSERT_EQ(zones.size(), 4U);
  for (const auto& [zone, changes] : zones) {
    Enter(zone.c_str());
    ASSERT_GT(changes.size(), 70U) << zone;
    // An entry holds from its own half hour up to the next entry's, so the last one serves only as
    // an end.
    for (size_t i = 0; i + 1 < changes.size(); ++i) {
      const ZoneOffset expected{changes[i].offset * kTicksPerSecond, changes[i].isDaylight != 0};
      const int64_t begin = changes[i].halfHour, end = changes[i + 1].halfHour;
      // OffsetAtUtc is checked at each half hour, the round trip only within 96 of them (two days)
      // of a change and at multiples of 7. As 7 and 48 share no factor, those still reach all
      // times of day.
      for (int64_t half = begin; half < end; ++half) {
        const DateTime utc{DateTime::kUnixEpoch + half * 30 * kTicksPerMinute, DateTime::kUtc};
        ASSERT_EQ(OffsetAtUtc(utc.ticks), expected) << zone << half;
        // Far from a change, a few show as much as all.
        if (half - begin > 96 && end - half > 96 && half % 7 != 0) continue;
        const DateTime local = ToLocalTime(utc);
        // In a repeated hour two UTC times show the same clock reading, so this holds only if the
        // local value keeps which pass it came from.
        ASSERT_EQ(ToUniversalTime(local), utc) << zone << half;
        ASSERT_EQ(IsDaylightSavingTime(local), expected.isDaylight) << zone << half;
      }
    }
  }
}

DateTime AsUtc(const DateTime& time) { return {time.ticks, DateTime::kUtc}; }
// Only labels the clock reading as local; nothing is converted.
DateTime Local(int year, int month, int day, int hour, int minute = 0) {
  DateTime time = DateTime::FromParts(year, month, day, hour, minute, 0, 0);
  time.kind = DateTime::kLocal;
  return time;
}

TEST_F(Zones, TellSkippedAndRepeatedHours) {
  Enter("Europe/Berlin");
  // Clocks jump from 2:00 to 3:00 here, so 2:30 does not exist and is read with the standard
  // offset of one hour.
  EXPECT_EQ(ToUniversalTime(Local(2024, 3, 31, 2, 30)), Local(2024, 3, 31, 1, 30));
  EXPECT_EQ(ToUniversalTime(Local(2024, 10, 27, 2, 30)), Local(2024, 10, 27, 1, 30));
  // 0:30 UTC plus two hours is the first 2:30 of that night. It equals the plain 2:30 above, yet
  // goes back to 0:30 and not to 1:30, so equality does not cover all that the value carries.
  const DateTime first = ToLocalTime(AsUtc(Local(2024, 10, 27, 0, 30)));
  EXPECT_EQ(first, Local(2024, 10, 27, 2, 30));
  EXPECT_TRUE(IsDaylightSavingTime(first));
  EXPECT_EQ(ToUniversalTime(first), Local(2024, 10, 27, 0, 30));

  // The ends of the calendar hold.
  const DateTime last{DateTime::kMaxTicks};
  EXPECT_EQ(ToLocalTime(last), last);
  EXPECT_EQ(ToUniversalTime(DateTime()), DateTime());
}

TEST_F(Zones, StandInBinaryFormsAndFileTimes) {
  Enter("Asia/Tokyo");
  // Five o'clock on the first day would lie before the calendar's start in UTC, as Tokyo is nine
  // hours ahead.
  const DateTime times[] = {{},
                            {DateTime::kMaxTicks},
                            Local(2024, 2, 29, 12),
                            AsUtc(Local(2024, 2, 29, 12)),
                            Local(1, 1, 1, 5),
                            Local(9999, 12, 31, 23)};
  for (const DateTime& time : times) {
    const DateTime back = FromBinary(ToBinary(time));
    EXPECT_EQ(back, time);
    EXPECT_EQ(back.kind, time.kind);
  }
  EXPECT_THROW(FromBinary(DateTime::kMaxTicks + 1), ArgumentException);

  const DateTime unspecified = DateTime::FromParts(2024, 1, 1, 0, 0, 0, 0);
  // ToFileTime reads an unspecified time as local and takes off nine hours; ToFileTimeUtc takes it
  // as it stands.
  EXPECT_EQ(ToFileTimeUtc(unspecified) - ToFileTime(unspecified), 9 * kTicksPerHour);
  EXPECT_EQ(FromFileTimeUtc(0), DateTime::FromParts(1601, 1, 1, 0, 0, 0, 0));
  EXPECT_EQ(FromFileTimeUtc(2'650'467'743'999'999'999).ticks, DateTime::kMaxTicks);
  EXPECT_THROW(FromFileTimeUtc(-1), ArgumentOutOfRangeException);
  EXPECT_THROW(FromFileTimeUtc(2'650'467'744'000'000'000), ArgumentOutOfRangeException);
  EXPECT_THROW(ToFileTimeUtc({}), ArgumentOutOfRangeException);
}

TEST_F(Zones, HaveNamesAndOnePeriodAYear) {
  // The start and end are readings of the clock just before it is changed. Dublin has its standard
  // time in summer, so its period spans the winter with a negative delta. The offset is that of 15
  // January: 11:00 in Lord Howe, since daylight time runs then.
  const struct {
    const char *zone, *standard, *daylight, *start, *end, *delta, *offset;
  } cases[] = {
      {"Europe/Berlin", "Central European Standard Time", "Central European Summer Time",
       "2024-03-31T02:00:00", "2024-10-27T03:00:00", "01:00:00", "01:00:00"},
      {"Europe/Dublin", "Irish Standard Time", "Greenwich Mean Time", "2024-10-27T02:00:00",
       "2024-03-31T01:00:00", "-01:00:00", "00:00:00"},
      {"Australia/Lord_Howe", "Lord Howe Standard Time", "Lord Howe Daylight Time",
       "2024-10-06T02:00:00", "2024-04-07T02:00:00", "00:30:00", "11:00:00"},
      {"Asia/Tokyo", "Japan Standard Time", "", "0001-01-01T00:00:00", "0001-01-01T00:00:00",
       "00:00:00", "09:00:00"},
      {"CET-1CEST,M3.5.0,M10.5.0/3", "CET", "CEST", "2024-03-31T02:00:00", "2024-10-27T03:00:00",
       "01:00:00", "01:00:00"},
  };
  for (const auto& c : cases) {
    Enter(c.zone);
    const auto zone = LocalTimeZone::Current();
    EXPECT_EQ(ToUtf8(zone->StandardName()), c.standard);
    EXPECT_EQ(ToUtf8(zone->DaylightName()), c.daylight);
    const auto period = zone->PeriodOf(2024);
    EXPECT_EQ(ToUtf8(FormatDateTime(period->start, u"s")), c.start);
    EXPECT_EQ(ToUtf8(FormatDateTime(period->end, u"s")), c.end);
    EXPECT_EQ(ToUtf8(period->delta.ToString()), c.delta);
    EXPECT_EQ(ToUtf8(zone->UtcOffset(Local(2024, 1, 15, 12)).ToString()), c.offset) << c.zone;

    // One period a year tells the same as all rules, in the years that have one.
    for (DateTime utc = AsUtc(Local(2024, 1, 2, 0)); utc.Year() < 2026;
         utc = utc.AddTicks(30 * kTicksPerMinute)) {
      const DateTime local = zone->ToLocalTime(utc);
      ASSERT_EQ(local, ToLocalTime(utc)) << c.zone;
      ASSERT_EQ(zone->ToUniversalTime(local), utc) << c.zone << ToUtf8(FormatDateTime(utc, u"s"));
      ASSERT_EQ(zone->IsDaylightSavingTime(local), IsDaylightSavingTime(local)) << c.zone;
    }
  }
  EXPECT_THROW(LocalTimeZone::Current()->PeriodOf(0), ArgumentOutOfRangeException);
}

}  // namespace
}  // namespace korvo::values
