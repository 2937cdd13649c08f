#include "symbology/text_filter.h"

#include <gtest/gtest.h>

namespace korvo::symbology {
namespace {

TEST(TextFilter, CleansAndFitsData) {
  EXPECT_EQ(FilterAndFit(u"12a34", kDigits, 6, Pad::Left), u"001234");
  EXPECT_EQ(FilterAndFit(u"12a34", kDigits, 6, Pad::Right), u"123400");
  EXPECT_EQ(FilterAndFit(u"12a34", kDigits, 3, Pad::Left), u"123");
  EXPECT_EQ(SplitToList(u"--a--b-c--", u"--"), (std::vector<Text>{u"a", u"b-c"}));
  EXPECT_EQ(SplitToList(u"abc", u""), std::vector<Text>{u"abc"});
  EXPECT_EQ(ToByteText(u"a\u00E9\u4E2D"), u"a\u00E9\u004E\u002D");
  EXPECT_EQ(ToBinaryChars(5, 4), "0101");
  EXPECT_EQ(ToBinaryChars(5, 0), "");
}

TEST(TextFilter, KnowsItsCharacters) {
  EXPECT_FALSE(IsAllDigits(u""));
  EXPECT_FALSE(IsAllDigits(u"12\u0663"));  // a digit, but no Latin one
  EXPECT_TRUE(IsCode39Text(u"AB-12", false));
  EXPECT_FALSE(IsCode39Text(u"AB-12", true));
  EXPECT_FALSE(IsCode39Text(u"ab", false));
  EXPECT_TRUE(IsBlank(u" \t\u00A0\u3000"));
  EXPECT_FALSE(IsBlank(u" x "));
}

}  // namespace
}  // namespace korvo::symbology
