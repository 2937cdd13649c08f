/*
 * Checks how code points become UTF-16 units and back, and which ANSI code page belongs to a
 * locale name.
 */
#include "text/code_points.h"

#include <gtest/gtest.h>

#include "common/errors.h"
#include "text/code_pages.h"

namespace korvo::text {
namespace {

TEST(CodePoints, PairsOfSurrogatesAreOne) {
  EXPECT_EQ(CodePoints::ToString(0x1F600), u"\U0001F600");
  // A lone surrogate is kept as one unit, not refused.
  EXPECT_EQ(CodePoints::ToString(0xD800), Text(1, char16_t{0xD800}));
  EXPECT_THROW(CodePoints::ToString(0x110000), ArgumentOutOfRangeException);
  EXPECT_EQ(CodePoints::CharCount(0xFFFF), 1);
  EXPECT_EQ(CodePoints::CharCount(0x10000), 2);
  // A surrogate pair counts once, and NUL and the lone surrogate count too: 1 + 1 + 2 = 4.
  EXPECT_EQ(CodePoints::Count(u"A\U0001F600" + Text{0, 0xD83D}), 4);
  EXPECT_EQ(CodePoints::TrimAtNul(TextView(u"ab\0c", 4)), u"ab");
}

TEST(CodePages, FollowTheLocale) {
  const struct {
    const char* locale;
    int codePage;
  } cases[] = {{"de_DE.UTF-8", 1252}, {"pl", 1250},   {"sr_RS@latin", 1251}, {"zh_TW", 950},
               {"zh-CN", 936},        {"ja_JP", 932}, {"en_US_POSIX", 1252}, {"", 1252}};
  for (const auto& c : cases)
    EXPECT_EQ(CodePages::AnsiCodePageOf(c.locale), c.codePage) << c.locale;
}

}  // namespace
}  // namespace korvo::text
