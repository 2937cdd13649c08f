/*
 * Checks comparison without regard to case, and that folded texts are equal exactly where it
 * returns zero.
 */
#include "common/string_compare.h"

#include <gtest/gtest.h>

namespace korvo {
namespace {

TEST(StringCompare, IgnoresCaseInEveryScript) {
  const struct {
    TextView a, b;
    int sign;
  } cases[] = {
      {u"Arial", u"aRIAL", 0}, {u"é", u"É", 0},        {u"σ", u"ς", 0},  {u"\u212A", u"k", 0},
      {u"abc", u"ABCD", -1},   {u"a_", u"aB", 1},      {u"[", u"{", -1}, {u"", u"a", -1},
      {u"b", u"A", 1},         {u"\u212A_", u"k_", 0}, {u"ä", u"z", 1},
  };
  // Only the sign counts. U+212A is the Kelvin sign, which folds to k, and '_' sorts behind 'B'
  // though it comes before 'b'.
  for (const auto& c : cases) {
    const int difference = StringCompare::CompareIgnoreCase(c.a, c.b);
    EXPECT_EQ((difference > 0) - (difference < 0), c.sign) << ToUtf8(c.a) << " " << ToUtf8(c.b);
    EXPECT_EQ(StringCompare::FoldCase(c.a) == StringCompare::FoldCase(c.b), c.sign == 0);
  }
}

}  // namespace
}  // namespace korvo
