/*
 * Checks the exported date, time span and time zone functions as a caller uses them: values are
 * handles, and a failure shows in the text of the Error passed along. Since 0 can be a proper
 * result as well as the mark of a failure, the tests read that text next to the results.
 */
#include <gtest/gtest.h>

#include "tests/interface/caller.h"

namespace korvo {
namespace {

KorvoHandle Noon() { return DateTime_CreateDateTime(2024, 2, 29, 12, 0, 0, 0, nullptr); }

TEST(Dates, CompareWithAnything) {
  Error error;
  const KorvoHandle span = TimeSpan_FromTicks(1, error);
  EXPECT_EQ(DateTime_CompareTo(Noon(), 0, error), 1);
  EXPECT_EQ(DateTime_CompareTo(DateTime_MinValue(error), Noon(), error), -1);
  // A span makes Equals answer false without an error, while CompareTo below reports one and
  // returns 0, which there does not mean equal.
  EXPECT_FALSE(DateTime_Equals(Noon(), span, error));
  // Handle 0 counts as a zero-length span when it is the instance; as the object to compare with,
  // it equals nothing.
  EXPECT_FALSE(TimeSpan_Equals(0, 0, error));
  EXPECT_TRUE(TimeSpan_EqualsO(0, TimeSpan_Zero(error), error));
  EXPECT_EQ(error.Text(), "none");
  EXPECT_EQ(DateTime_CompareTo(Noon(), span, error), 0);
  EXPECT_EQ(error.Text(), "Arg_MustBeDateTime");
  EXPECT_EQ(TimeSpan_CompareTo(span, Noon(), error), 0);
  EXPECT_EQ(error.Text(), "Arg_MustBeTimeSpan");
  EXPECT_EQ(DateTime_GetTypeCode(span, error), 0);
  EXPECT_EQ(error.Text(), "Arg_InvalidCastException");
}

// The kind travels with a value but does not make two values differ.
TEST(Dates, KeepTheirKind) {
  Error error;
  const KorvoHandle utc = DateTime_ToUniversalTime(Noon(), error);
  const KorvoHandle later = DateTime_Add(utc, TimeSpan_FromHours(1, error), error);
  EXPECT_EQ(DateTime_get_Kind(later, error), 1);
  EXPECT_EQ(DateTime_get_Kind(DateTime_get_Date(later, error), error), 1);
  // The double has no room for the kind, so 0 comes back. Noon is half a day, which a double holds
  // exactly, so the time itself survives.
  const KorvoHandle unspecified = DateTime_FromOADate(DateTime_ToOADate(utc, error), error);
  EXPECT_EQ(DateTime_get_Kind(unspecified, error), 0);
  EXPECT_TRUE(DateTime_op_Equality(utc, unspecified, error));
  EXPECT_EQ(
      DateTime_get_Kind(DateTime_FromBinary(12345, DateTime_ToBinary(utc, error), error), error),
      1);
  EXPECT_EQ(error.Text(), "none");
}

TEST(Dates, GiveATextForEveryStandardLetter) {
  CultureInfo_set_CurrentCulture(CultureInfo_get_InvariantCulture(nullptr), nullptr);
  const IntPtrArray texts = DateTime_GetDateTimeFormats(Noon(), nullptr);
  // One text for each standard letter. A smaller count has to stop the test, since text[18] would
  // lie outside the array.
  ASSERT_EQ(texts.count, 19);
  const auto* text = reinterpret_cast<const char* const*>(Entry(texts, 0));
  EXPECT_STREQ(text[0], "02/29/2024");
  EXPECT_STREQ(text[18], "2024 February");
}

TEST(TimeZones, AreSharedUntilTheyAreReadAgain) {
  Error error;
  const KorvoHandle zone = TimeZone_get_CurrentTimeZone(error);
  const KorvoHandle period = TimeZone_GetDaylightChanges(zone, 2024, error);
  EXPECT_NE(TimeZone_get_CurrentTimeZone(error), zone);
  CultureInfo_ClearCachedData(CultureInfo_get_InvariantCulture(error), error);
  // Without daylight saving the period is empty: no shift, and a start in year 1.
  EXPECT_EQ(TimeSpan_get_Ticks(Korvo_GetIntPtr(period, "Delta", ""), error), 0);
  EXPECT_EQ(DateTime_get_Year(Korvo_GetDateTimeValue(period, "Start", ""), error), 1);
  EXPECT_FALSE(TimeZone_IsDaylightSavingTimeTD(Noon(), 0, error));
  EXPECT_EQ(Taken(TimeZone_get_StandardName(zone, error)), "Coordinated Universal Time");
  EXPECT_EQ(error.Text(), "none");
  EXPECT_EQ(TimeZone_GetUtcOffset(0, Noon(), error), 0U);
  EXPECT_EQ(error.Text(), "Arg_NullReferenceException");
}

}  // namespace
}  // namespace korvo
