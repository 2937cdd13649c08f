/*
 * Checks how a typed line turns into the characters seen from left to right. JoinLetters chooses
 * the joined forms of letters, asking a callback whether a form can be drawn, and InSeenOrder then
 * puts the result in visual order. Each character keeps its typed position, which the last test
 * reads.
 */
#include "text/seen_line.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace korvo::text {
namespace {

using testing::ElementsAre;

std::vector<LineCharacter> See(TextView line, const CanDrawForm& canDraw) {
  return InSeenOrder(line, JoinLetters(line, canDraw));
}

std::string Seen(TextView line, bool hasForms = true) {
  Text seen;
  for (const LineCharacter& character : See(line, [&](char32_t, char32_t) { return hasForms; }))
    AppendCodePoint(seen, character.codePoint);
  return ToUtf8(seen);
}

// Expected texts are written by code points: editors reorder what they show.
TEST(SeenLine, RunsFromLeftToRight) {
  // A letter moves together with the marks typed after it, so two letters with marks swap places
  // without the marks changing owner. Lam and alef become one character. The case with a zero
  // gives its length of 4, as the text would otherwise end at the zero.
  const struct {
    const char* what;
    TextView typed, seen;
  } cases[] = {
      {"Latin", u"Caf\u00E9 (01) e\u0301", u"Caf\u00E9 (01) e\u0301"},
      {"Chinese", u"\u6F22\u5B57 (1)", u"\u6F22\u5B57 (1)"},
      {"nothing", u"", u""},
      {"a number and a Latin word", u"\u05D0\u05D1 1,234.5 Korvo \u05D2",
       u"\u05D2 Korvo 1,234.5 \u05D1\u05D0"},
      {"a Latin line", u"No. \u05D0\u05D1 12 \u05D2 left", u"No. \u05D2 12 \u05D1\u05D0 left"},
      {"brackets", u"\u05D0 (\u05D1) [7]", u"[7] (\u05D1) \u05D0"},
      {"marks", u"\u05D1\u05B0\u05BC\u05E8\u05B5", u"\u05E8\u05B5\u05D1\u05B0\u05BC"},
      {"surrogate pairs", u"\u05D0\U0001F600\U00010900", u"\U00010900\U0001F600\u05D0"},
      {"marks of direction", u"\u202B12 a\u202C\u200F", u"a 12"},
      {"joined", u"\u0628\u0628\u0628", u"\uFE90\uFE92\uFE91"},
      {"joined under marks", u"\u0628\u064E\u0651\u0628\u06E1", u"\uFE90\u06E1\uFE91\u064E\u0651"},
      {"Persian, kept apart", u"\u06CC\u200C\u067E", u"\uFB56\uFBFC"},
      {"lam and alef", u"\u0633\u0644\u064E\u0627\u0645 \u0644\u0627",
       u"\uFEFB \uFEE1\uFEFC\u064E\uFEB3"},
      {"a zero before", TextView(u"\u0628\0\u0628\u0628", 4), TextView(u"\uFE90\uFE91\0\uFE8F", 4)},
  };
  for (const auto& [what, typed, seen] : cases) EXPECT_EQ(Seen(typed), ToUtf8(seen)) << what;
}

TEST(SeenLine, KeepsLettersWhoseFormsCannotBeDrawn) {
  EXPECT_EQ(Seen(u"\u0633\u0644\u0627\u0645 12", false), ToUtf8(u"12 \u0645\u0627\u0644\u0633"));
}

TEST(SeenLine, TellsWhereEachCharacterWasTyped) {
  std::vector<size_t> positions;
  for (const LineCharacter& character :
       See(u"\U0001F600\u0628\u064E\u0644\u0627 12", [](char32_t, char32_t) { return true; }))
    positions.push_back(character.position);
  // The surrogate pair takes 0 and 1, so the next letter is 2 and its mark 3; lam and alef at 4
  // and 5 are one character, reported at 4.
  EXPECT_THAT(positions, ElementsAre(7, 8, 6, 4, 2, 3, 0));
}

}  // namespace
}  // namespace korvo::text
