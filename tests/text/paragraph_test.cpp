/*
 * Checks how typed text becomes placed glyphs. One test lays Pango's glyphs and pens beside those
 * of PlaceGlyphs, script by script; others read the typed position that each glyph carries, which
 * tells the order on the line without naming glyphs. A Paragraph is made from the whole text and
 * then asked for lines by their start and end, so what lies outside a line can still shape it.
 */
#include "text/paragraph.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

#include "tests/text/pango_judge.h"

namespace korvo::text {
namespace {

using testing::ElementsAre;

Font MakeFont(const char* family, float size = 2048) {
  return Font::FromFamily(FromUtf8(family), kRegular, size);
}

// Words with vowels before, above and below their letters, stacked and joined ones.
TEST(Paragraph, ShapesEveryScriptAsPangoDoes) {
  const struct {
    const char *family, *text;
  } cases[] = {
      {"Noto Sans Thai", "ที่ น้ำ โรงพยาบาล เปรี้ยว"},
      {"Noto Sans Lao", "ພາສາລາວ ນ້ຳ"},
      {"Noto Sans Khmer", "ភាសាខ្មែរ ព្រះរាជាណាចក្រ"},
      {"Noto Sans Myanmar", "မြန်မာဘာသာ ရွှေတိဂုံ"},
      {"Noto Sans Devanagari", "हिन्दी विकल्प क्षत्रिय र्कि"},
      {"Noto Sans Bengali", "বিশ্ববিদ্যালয় কোলকাতা"},
      {"Noto Sans Tamil", "கொழும்பு பெட்டி"},
      {"Noto Sans Telugu", "తెలుగు విశ్వవిద్యాలయం"},
      {"Noto Sans Sinhala", "ශ්‍රී ලංකාව"},
      {"Noto Serif Tibetan", "བོད་སྐད་"},
      {"Noto Sans Arabic", "السلام عليكم لا مُحَمَّد"},
      {"Noto Sans Arabic", "می‌خواهم گچ"},
      {"Noto Sans Hebrew", "שָׁלוֹם עולם"},
  };
  for (const auto& [family, text] : cases) {
    SCOPED_TRACE(std::string(family) + ": " + text);
    const Text typed = FromUtf8(text);
    const PlacedLine line = PlaceGlyphs(typed, MakeFont(family));
    // The judge keeps its ligatures and kerning here, since these scripts are compared as fully
    // shaped. Its font is fixed when it is made, hence one for each case.
    const auto judged = PangoJudge(family, false).Shape(text);
    ASSERT_EQ(line.glyphs.size(), judged.size());
    for (size_t i = 0; i < judged.size(); ++i) {
      EXPECT_EQ(line.glyphs[i].glyph, judged[i].glyph) << i;
      EXPECT_NEAR(line.glyphs[i].pen.x, judged[i].x, 2) << i;
      EXPECT_NEAR(line.glyphs[i].pen.y, judged[i].y, 2) << i;
    }
  }
}

std::vector<size_t> Positions(TextView text, Paragraph::Direction direction) {
  const Paragraph paragraph(text, MakeFont("DejaVu Sans"), direction);
  std::vector<size_t> positions;
  for (const PlacedGlyph& glyph : paragraph.Line(0, text.size()).glyphs) {
    positions.push_back(glyph.position);
  }
  return positions;
}

TEST(Paragraph, RunsAsItsFirstLetterOrItsUserSays) {
  constexpr auto kOfFirstLetter = Paragraph::Direction::kOfFirstLetter;
  constexpr auto kRightToLeft = Paragraph::Direction::kRightToLeft;
  // The letters are 0 and 1, the blank 2 and the digits 3 and 4: the line runs from the right, but
  // its number still reads from the left.
  EXPECT_THAT(Positions(u"\u05D0\u05D1 12", kOfFirstLetter), ElementsAre(3, 4, 2, 1, 0));
  EXPECT_THAT(Positions(u"a \u05D0\u05D1", kOfFirstLetter), ElementsAre(0, 1, 3, 2));
  EXPECT_THAT(Positions(u"a \u05D0\u05D1", kRightToLeft), ElementsAre(3, 2, 1, 0));
  // Digits after a Latin letter go along with it, so the whole text stays one run from left to
  // right.
  EXPECT_THAT(Positions(u"ab 12", kRightToLeft), ElementsAre(0, 1, 2, 3, 4));
  // What steers the direction takes no room, nor do signs that nobody sees.
  EXPECT_THAT(Positions(u"\u202B12 a\u202C\u200F", kOfFirstLetter), ElementsAre(4, 3, 1, 2));
  EXPECT_THAT(Positions(u"\uFEFF\u260E\uFE0F\u200B1", kOfFirstLetter), ElementsAre(1, 4));
}

// The direction of a line is that of its paragraph, and letters stay joined where a word is cut.
TEST(Paragraph, LinesBelongTogether) {
  const Font font = MakeFont("Noto Sans Arabic");
  const Text text = u"\u0628\u0628\u0628 12 (a)";
  const Paragraph paragraph(text, font);
  const PlacedLine whole = paragraph.Line(0, 3), end = paragraph.Line(1, 3);
  ASSERT_EQ(whole.glyphs.size(), 3u);
  ASSERT_EQ(end.glyphs.size(), 2u);
  // Glyphs come from the left, so index 0 is the last letter and index 1 the middle one, which
  // keeps its joined shape though the first letter is not on this line.
  EXPECT_EQ(end.glyphs[0].glyph, whole.glyphs[0].glyph);
  EXPECT_EQ(end.glyphs[1].glyph, whole.glyphs[1].glyph);
  std::vector<size_t> positions;
  for (const PlacedGlyph& glyph : paragraph.Line(4, text.size()).glyphs) {
    positions.push_back(glyph.position);
  }
  // The line has no Arabic letter of its own; judged alone it would begin with 4 and end with 9.
  EXPECT_THAT(positions, ElementsAre(9, 8, 7, 6, 4, 5));
}

// Kerned, "AV" would be narrower, and "fi" one glyph.
TEST(Paragraph, LatinStaysAsTypedAmongOthers) {
  const Font font = MakeFont("DejaVu Sans");
  const Text latin = u"AVA fi Ty 11";
  const PlacedLine alone = PlaceGlyphs(latin, font);
  const PlacedLine mixed = PlaceGlyphs(latin + u" \u0E17\u0E35\u0E48", font);
  ASSERT_GT(mixed.glyphs.size(), latin.size());
  float x = 0;
  for (size_t i = 0; i < latin.size(); ++i) {
    EXPECT_EQ(alone.glyphs[i].glyph, mixed.glyphs[i].glyph);
    EXPECT_EQ(alone.glyphs[i].pen, mixed.glyphs[i].pen);
    // The sum of single widths holds no kerning, so any pair drawn closer would fall behind it.
    EXPECT_NEAR(alone.glyphs[i].pen.x, x, 0.1);
    x += font.MeasureString(latin.substr(i, 1));
  }
}

}  // namespace
}  // namespace korvo::text
