/*
 * Checks number parsing with a point as the decimal sign, whatever the culture.
 */
#include "extras/invariant_number.h"

#include <gtest/gtest.h>

#include <cmath>

namespace korvo {
namespace {

TEST(InvariantNumber, ReadsNumbersOfNoCulture) {
  EXPECT_EQ(InvariantNumber::ParseDoubleOrZero(u" -2e3 "), -2000);
  EXPECT_EQ(InvariantNumber::ParseDoubleOrZero(u"+1.5"), 1.5);
  // Commas, inner blanks, words, prefixes and double signs give NaN.
  for (const char16_t* text : {u"1,5", u"", u"abc", u"1 2", u"0x10", u"inf", u"+-1"}) {
    EXPECT_TRUE(std::isnan(InvariantNumber::TryParseDouble(text)));
  }
}

}  // namespace
}  // namespace korvo
