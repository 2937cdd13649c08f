/*
 * Checks how texts are laid out as placed runs. Request builds a bare request, LayOut derives the
 * box from an area and the request's format and calls the layouter, and LinesOf or Describe turn
 * the runs into texts that compare easily. Breaks are held against Pango's on random texts,
 * positions against numbers worked out by hand. As the box depends on the format, a test sets the
 * format before it calls LayOut.
 */
#include "text/text_layouter.h"

#include <gtest/gtest.h>

#include <cmath>
#include <ctime>
#include <random>
#include <sstream>

#include "common/errors.h"
#include "tests/support/random_texts.h"
#include "tests/text/pango_judge.h"
#include "text/code_points.h"
#include "text/font_system.h"
#include "text/paragraph.h"

namespace korvo::text {
namespace {

std::shared_ptr<const Font> MakeFont(TextView family, float size) {
  return std::make_shared<const Font>(kRegular, FontSystem::Instance().GetFace(family, kRegular),
                                      size);
}

// Without margins, and as wide as the characters are.
TextLayoutRequest Request(Text text, float size = 10) {
  TextLayoutRequest request;
  request.text = std::move(text);
  request.font = MakeFont(u"Liberation Sans", size);
  request.format.leadingMargin = request.format.trailingMargin = 0;
  request.format.tracking = 1;
  return request;
}

std::vector<PlacedRun> LayOut(const TextLayoutRequest& request, const RectangleF& area) {
  return TextLayouter::Layout(request, TextLayoutBox::In(area, request.format));
}

// The texts of the lines, from the top down.
std::vector<std::string> LinesOf(const std::vector<PlacedRun>& runs) {
  std::vector<std::string> lines;
  for (size_t i = 0; i < runs.size(); ++i) {
    // Runs come line by line, so a new baseline means a new line. The comparison is exact: runs of
    // one line share the very same y. Empty lines have no runs and leave no entry.
    if (i == 0 || runs[i].origin.y != runs[i - 1].origin.y) lines.emplace_back();
    lines.back() += ToUtf8(runs[i].text);
  }
  return lines;
}

TEST(TextLayouter, BreaksLatinTextAsPangoDoes) {
  std::mt19937 random(21);
  PangoJudge judge("Liberation Sans");
  for (int i = 0; i < 500; ++i) {
    std::string text;
    for (size_t words = 1 + random() % 30; words > 0; --words) {
      text += RandomText(random, 1, 12, "aabcdeefghiijklmnoopqrstuuvwxyzAEIMW");
      if (words > 1) text += ' ';
    }
    const int width = 2048 + static_cast<int>(random() % 18000);  // from the widest letter on
    SCOPED_TRACE(text + " at " + std::to_string(width));
    // A height of 0 sets no limit to the number of lines.
    const auto runs = LayOut(Request(FromUtf8(text), 2048), {0, 0, static_cast<float>(width), 0});
    ASSERT_EQ(LinesOf(runs), judge.BreakLines(text, width));
  }
}

// Each run with the pen's start, in whole units.
std::string Describe(const std::vector<PlacedRun>& runs) {
  std::ostringstream text;
  for (const PlacedRun& run : runs) {
    // Blanks still show as a gap: after "ab" and two blanks from x = 7, "cd" starts at 7 + 4 * 60
    // = 247.
    if (run.text[0] == u' ') continue;
    text << ToUtf8(run.text) << ' ' << std::lround(run.origin.x) << ' ' << std::lround(run.origin.y)
         << ' ';
  }
  return text.str();
}

TEST(TextLayouter, AlignsLinesInTheirArea) {
  // A character is 60 wide, a line 113 high, and its baseline 83 below its top.
  const struct {
    const char* what;
    const char16_t* text;
    // For both alignments 0 is near, 1 the middle and 2 far. Trimming 1 drops lines that do not
    // fit but keeps the first; trimming 0 keeps them all unless kLineLimit is set.
    int alignment, lineAlignment, trimming;
    uint32_t flags;
    // A width of 0 means no wrapping, with x as the point that the line is aligned to.
    RectangleF area;
    // Centred in 400, "ab" starts at (400 - 120) / 2 = 140. Lines are slightly higher than 113,
    // hence 197 and not 196 for a second baseline.
    const char* placed;
  } cases[] = {
      {"from the upper left corner",
       u" ab  cd ef ",
       0,
       0,
       1,
       0,
       {7, 10, 430, 300},
       "ab 7 93 cd 247 93 ef 7 207 "},
      {"centred", u"ab\r\ncdef", 1, 1, 1, 0, {0, 0, 400, 400}, "ab 140 170 cdef 80 283 "},
      {"at the far ends", u"ab\ncdef", 2, 2, 1, 0, {0, 0, 400, 400}, "ab 280 257 cdef 160 370 "},
      {"without wrapping",
       u"ab cdef",
       2,
       0,
       1,
       StringFormat::kNoWrap,
       {0, 0, 100, 100},
       "ab -320 83 cdef -140 83 "},
      {"around a point", u"ab cdef", 1, 0, 1, 0, {0, 0, 0, 0}, "ab -210 83 cdef -30 83 "},
      {"vertical, far for near",
       u"ab cd",
       0,
       0,
       1,
       StringFormat::kVertical,
       {0, 0, 400, 150},
       "ab 0 257 cd 0 370 "},
      {"as many lines as fit, and the first", u"ab cd", 0, 0, 1, 0, {0, 0, 150, 20}, "ab 0 83 "},
      {"the same by flag",
       u"ab cd",
       0,
       0,
       0,
       StringFormat::kLineLimit,
       {0, 0, 150, 200},
       "ab 0 83 "},
      {"all lines", u"ab cd", 0, 0, 0, 0, {0, 0, 150, 20}, "ab 0 83 cd 0 197 "},
      {"without the height of empty lines",
       u"ab\n\n\ncd",
       0,
       0,
       1,
       0,
       {0, 0, 0, 0},
       "ab 0 83 cd 0 197 "},
      {"control characters are blanks",
       u"ab\u0001\u0085cd",
       0,
       0,
       1,
       0,
       {0, 0, 0, 0},
       "ab 0 83 cd 240 83 "},
      {"nothing", u"", 0, 0, 1, 0, {0, 0, 0, 0}, ""},
  };
  for (const auto& c : cases) {
    TextLayoutRequest request = Request(c.text);
    request.font = MakeFont(u"Liberation Mono", 100);
    request.format.alignment = c.alignment;
    request.format.lineAlignment = c.lineAlignment;
    request.format.trimming = c.trimming;
    request.format.flags = c.flags;
    EXPECT_EQ(Describe(LayOut(request, c.area)), c.placed) << c.what;
  }
}

// Fonts have no glyph for a tab, and another one's would make the line higher.
TEST(TextLayouter, TabsAreNothingButRoom) {
  const auto baseline = [](const char16_t* text) {
    return LayOut(Request(text), {0, 0, 0, 0}).back().origin.y;
  };
  EXPECT_EQ(baseline(u"a\tb"), baseline(u"a b"));
}

TEST(TextLayouter, KeepsMarginsAndSetsCharactersFartherApart) {
  TextLayoutRequest request = Request(u"abcd");
  request.font = MakeFont(u"Liberation Mono", 100);
  request.format = {};
  const auto runs = LayOut(request, {0, 0, 300, 300});
  ASSERT_EQ(runs.size(), 1u);
  // The margin is a sixth of the size of 100, and the tracking of 1.03 adds 1.8 to each
  // character's 60.
  EXPECT_NEAR(runs[0].origin.x, 16.67, 0.01);
  EXPECT_NEAR(runs[0].width, 240 * 1.03, 0.1);
  EXPECT_NEAR(runs[0].spacing, 60 * 0.03, 0.01);
  // Two margins of 16.67 and a text of 247.2 make 280.53, which fits into 281 but not into 280.
  EXPECT_EQ(LinesOf(LayOut(request, {0, 0, 281, 300})), (std::vector<std::string>{"abcd"}));
  EXPECT_EQ(LinesOf(LayOut(request, {0, 0, 280, 300})), (std::vector<std::string>{"abc", "d"}));
}

TEST(TextLayouter, BreaksLinesAsReadAndPlacesThemAsSeen) {
  const auto runs = LayOut(Request(u"אב גד\r\n\r\nab"), {0, 0, 20, 0});
  EXPECT_EQ(LinesOf(runs), (std::vector<std::string>{"אב", "גד", "ab"}));
  ASSERT_TRUE(runs[0].shaped);
  // The text stays as typed while the glyphs go from left to right, so the second letter comes
  // first.
  EXPECT_EQ(runs[0].shaped->glyphs.front().position, 1u);
  EXPECT_FLOAT_EQ(runs[0].width, runs[0].shaped->advance);

  // Letters that do not hang together stand apart as others do.
  TextLayoutRequest request = Request(u"אב");
  request.format.tracking = 1.5f;
  const PlacedRun apart = LayOut(request, {0, 0, 0, 0})[0];
  EXPECT_FLOAT_EQ(apart.width, 1.5f * apart.shaped->advance);
  // Half an advance is added in all, shared by the two letters.
  EXPECT_FLOAT_EQ(2 * apart.spacing, 0.5f * apart.shaped->advance);
  request.text = u"\u0628\u064A\u062A";
  // Room between joined letters would tear them apart, so tracking adds none.
  EXPECT_EQ(LayOut(request, {0, 0, 0, 0})[0].spacing, 0);
}

TEST(TextLayouter, EndlessWordsTakeNoLongerThanOthers) {
  const std::clock_t start = std::clock();
  // One character on each line: all from one font, and every other one from another.
  for (const TextView letters : {u"aa", u"אא", u"a\u0915"}) {
    TextLayoutRequest request = Request({});
    while (request.text.size() < 65'536) request.text += letters;
    request.format.trimming = 0;
    // A width of 1 holds no letter, yet each line takes one, as a line without any would never
    // bring the text to its end.
    EXPECT_EQ(LayOut(request, {0, 0, 1, 1}).size(), 65'536u);
    // 65,536 characters are the most that a request may have.
    request.text += u'b';
    EXPECT_THROW(LayOut(request, {0, 0, 1, 1}), ArgumentException);
  }
  // Half a second, where measuring the rest of the word for each line takes half a minute.
  EXPECT_LT(std::clock() - start, 15 * CLOCKS_PER_SEC);
}

TEST(TextLayouter, EveryCharacterFindsAFaceThatHasIt) {
  const Text text =
      u"Grüße Žluťoučký Ελλάδα Привет Հայերեն ქართული עברית العربية हिन्दी। বাংলা॥ தமிழ் ไทย "
      u"አማርኛ 中文、Ｚ ひらがな カタカナ 한국어 ≠ ☎ 🂡";
  for (const TextView family : {u"Liberation Sans", u"Liberation Serif", u"DejaVu Sans Mono"}) {
    TextLayoutRequest request = Request(text);
    request.font = MakeFont(family, 10);
    for (const PlacedRun& run : LayOut(request, {0, 0, 0, 0})) {
      // Runs that need no shaping carry none, so their glyphs are made here from the run's own
      // font, which may differ from the requested one.
      const PlacedLine line = run.shaped ? *run.shaped : PlaceGlyphs(run.text, *run.font);
      for (const PlacedGlyph& glyph : line.glyphs) {
        // Glyph 0 stands for a missing character; only blanks may have it.
        EXPECT_TRUE(glyph.glyph != 0 || glyph.isSpace)
            << ToUtf8(run.text.substr(glyph.position, 3)) << " in " << ToUtf8(family);
      }
    }
  }
}

}  // namespace
}  // namespace korvo::text
