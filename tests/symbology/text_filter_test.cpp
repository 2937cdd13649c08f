/*
 * Checks the helpers that write numbers as binary digits and sort characters into kinds, with
 * empty text and characters beyond Latin as edge cases.
 */
#include "symbology/text_filter.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace korvo::symbology {
namespace {

TEST(TextFilter, WritesNumbersInBits) {
  EXPECT_EQ(ToBinaryChars(5, 4), "0101");
  // The second argument is the width, so zero gives an empty string whatever the number.
  EXPECT_EQ(ToBinaryChars(5, 0), "");
}

TEST(TextFilter, KnowsItsCharacters) {
  EXPECT_FALSE(IsAllDigits(u""));
  EXPECT_FALSE(IsAllDigits(u"12\u0663"));  // a digit, but no Latin one
  EXPECT_TRUE(IsCode39Text(u"AB-12", false));
  EXPECT_FALSE(IsCode39Text(u"AB-12", true));
  EXPECT_FALSE(IsCode39Text(u"ab", false));
  EXPECT_TRUE(std::ranges::all_of(TextView(u" -(/.\n\u00A0\u2013\uFEFF"), IsSign));
  EXPECT_TRUE(std::ranges::none_of(TextView(u"1a\u00E9\u00BD\u0663\uFF11\u20AC\u4E2D"), IsSign));
  EXPECT_TRUE(IsBlank(u" \t\u00A0\u3000"));
  EXPECT_FALSE(IsBlank(u" x "));
}

}  // namespace
}  // namespace korvo::symbology
