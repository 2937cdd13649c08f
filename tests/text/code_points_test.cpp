#include "text/code_points.h"

#include <gtest/gtest.h>

#include "common/errors.h"
#include "text/code_pages.h"

namespace korvo::text {
namespace {

TEST(CodePoints, PairsOfSurrogatesAreOne) {
  EXPECT_EQ(CodePoints::ToString(0x1F600), u"\U0001F600");
  EXPECT_EQ(CodePoints::ToString(0xD800), Text(1, char16_t{0xD800}));
  EXPECT_THROW(CodePoints::ToString(0x110000), ArgumentOutOfRangeException);
  EXPECT_EQ(CodePoints::CharCount(0xFFFF), 1);
  EXPECT_EQ(CodePoints::CharCount(0x10000), 2);
  EXPECT_EQ(CodePoints::CodePointAt(u"a\U0001F600", 1), 0x1F600u);
  EXPECT_EQ(CodePoints::CodePointAt(u"a\U0001F600", 2), 0xDE00u);
  EXPECT_THROW(CodePoints::CodePointAt(u"a", 1), ArgumentOutOfRangeException);
  EXPECT_THROW(CodePoints::FromSurrogates(u'A', 0xDC00), ArgumentOutOfRangeException);
  EXPECT_EQ(CodePoints::TrimAtNul(TextView(u"ab\0c", 4)), u"ab");
}

TEST(CodePoints, AWalkCanLookAhead) {
  const Text text = u"A\U0001F600" + Text{0, 0xD83D};
  CodePointEnumerator points(text);
  EXPECT_THROW(points.Current(), InvalidOperationException);
  std::vector<char32_t> seen, ahead;
  while (points.MoveNext()) {
    seen.push_back(points.Current());
    ahead.push_back(points.PeekNext().value_or(0xFFFFFFFF));
  }
  EXPECT_EQ(seen, (std::vector<char32_t>{'A', 0x1F600, 0, 0xD83D}));
  EXPECT_EQ(ahead, (std::vector<char32_t>{0x1F600, 0, 0xD83D, 0xFFFFFFFF}));
  EXPECT_EQ(CodePointEnumerator::Count(text), 4);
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
