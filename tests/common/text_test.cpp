/*
 * Checks conversion between UTF-8 and UTF-16, above all that malformed input turns into U+FFFD and
 * is not dropped.
 */
#include "common/text.h"

#include <gtest/gtest.h>

namespace korvo {
namespace {

TEST(Text, MalformedUtf8BecomesReplacementCharacters) {
  // A sequence cut short gives one replacement, but bytes that can form no valid sequence are
  // replaced one by one.
  const struct {
    std::string_view utf8;
    Text text;
  } cases[] = {
      {"caf\xC3\xA9 \xE4\xB8\xAD \xF0\x9F\x98\x80", u"café 中 😀"},
      {std::string_view("a\0b", 3), Text(u"a\0b", 3)},
      {"\xC3", u"\uFFFD"},                      // cut short
      {"\xE4\xB8z", u"\uFFFDz"},                // one for the whole cut sequence
      {"\xC0\xAF", u"\uFFFD\uFFFD"},            // overlong
      {"\xED\xA0\x80", u"\uFFFD\uFFFD\uFFFD"},  // a surrogate
      {"\xF4\x90\x80\x80", u"\uFFFD\uFFFD\uFFFD\uFFFD"},
  };
  for (const auto& c : cases) EXPECT_EQ(FromUtf8(c.utf8), c.text) << c.utf8;
}

TEST(Text, UnpairedSurrogatesBecomeReplacementCharacters) {
  EXPECT_EQ(ToUtf8(u"é中😀"), "\xC3\xA9\xE4\xB8\xAD\xF0\x9F\x98\x80");
  EXPECT_EQ(ToUtf8(Text{u'a', 0xD83D}), "a\xEF\xBF\xBD");
  // The literal is split because "\xBFa" would be read as a single hexadecimal escape.
  EXPECT_EQ(ToUtf8(Text{0xDE00, u'a'}),
            "\xEF\xBF\xBD"
            "a");
}

}  // namespace
}  // namespace korvo
