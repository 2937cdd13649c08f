/*
 * Checks that a weight word inside or after a family name selects the bold typeface although
 * regular is asked for, even in lower case.
 */
#include "extras/text/styled_names.h"

#include <gtest/gtest.h>

#include "text/font_resolver.h"

namespace korvo::text {
namespace {

TEST(TypefaceFromStyledName, TakesWordsOfStyleOutOfTheName) {
  const auto bold = FontResolver::CreateTypeface(u"Liberation Sans", kBold);
  ASSERT_TRUE(bold);
  EXPECT_EQ(TypefaceFromStyledName(u"Liberation Sans Bold", kRegular), bold);
  EXPECT_EQ(TypefaceFromStyledName(u"liberation semibold  sans", kRegular), bold);
}

}  // namespace
}  // namespace korvo::text
