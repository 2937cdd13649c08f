/*
 * Checks how UTF-16 text is read as code points, by index and by walking, with surrogates that
 * have no partner passed through unchanged.
 */
#include "extras/text/code_point_enumerator.h"

#include <gtest/gtest.h>

#include <vector>

#include "common/errors.h"

namespace korvo::text {
namespace {

TEST(CodePointAt, JoinsPairsOfSurrogates) {
  EXPECT_EQ(CodePointAt(u"a\U0001F600", 1), 0x1F600u);
  // Index 2 is the second half of the pair, which is returned alone.
  EXPECT_EQ(CodePointAt(u"a\U0001F600", 2), 0xDE00u);
  EXPECT_THROW(CodePointAt(u"a", 1), ArgumentOutOfRangeException);
  EXPECT_THROW(FromSurrogates(u'A', 0xDC00), ArgumentOutOfRangeException);
}

TEST(CodePointEnumerator, AWalkCanLookAhead) {
  // The list form keeps the zero character, which a literal would end at.
  const Text text = u"A\U0001F600" + Text{0, 0xD83D};
  CodePointEnumerator points(text);
  EXPECT_THROW(points.Current(), InvalidOperationException);
  std::vector<char32_t> seen, ahead;
  while (points.MoveNext()) {
    seen.push_back(points.Current());
    // The marker lies above every code point, so it can only mean the end.
    ahead.push_back(points.PeekNext().value_or(0xFFFFFFFF));
  }
  EXPECT_EQ(seen, (std::vector<char32_t>{'A', 0x1F600, 0, 0xD83D}));
  EXPECT_EQ(ahead, (std::vector<char32_t>{0x1F600, 0, 0xD83D, 0xFFFFFFFF}));
}

}  // namespace
}  // namespace korvo::text
