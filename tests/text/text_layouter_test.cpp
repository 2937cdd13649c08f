#include "text/text_layouter.h"

#include <gtest/gtest.h>
#include <pango/pangoft2.h>

#include <cmath>
#include <ctime>
#include <random>
#include <sstream>

#include "common/errors.h"
#include "tests/support/random_texts.h"
#include "text/code_points.h"
#include "text/font_system.h"
#include "text/seen_line.h"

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
  return TextLayouter::Layout(request, TextLayoutBox::In(area, request.format),
                              FontSystem::Instance());
}

// The texts of the lines, from the top down, without what keeps their order.
std::vector<std::string> LinesOf(const std::vector<PlacedRun>& runs) {
  std::vector<std::string> lines;
  for (size_t i = 0; i < runs.size(); ++i) {
    if (i == 0 || runs[i].origin.y != runs[i - 1].origin.y) lines.emplace_back();
    lines.back() += ToUtf8(runs[i].text[0] == u'\u202D' ? runs[i].text.substr(1) : runs[i].text);
  }
  return lines;
}

// How Pango breaks a text in Liberation Sans, whose em has 2,048 units, at that size.
class PangoJudge {
 public:
  PangoJudge() : map_(pango_ft2_font_map_new()), context_(pango_font_map_create_context(map_)) {
    pango_context_set_round_glyph_positions(context_, FALSE);
    layout_ = pango_layout_new(context_);
    PangoFontDescription* font = pango_font_description_from_string("Liberation Sans");
    pango_font_description_set_absolute_size(font, 2048.0 * PANGO_SCALE);
    pango_layout_set_font_description(layout_, font);
    pango_font_description_free(font);
    PangoAttrList* attributes = pango_attr_list_new();
    pango_attr_list_insert(attributes, pango_attr_font_features_new("kern=0, liga=0"));
    pango_attr_list_insert(attributes, pango_attr_insert_hyphens_new(FALSE));
    pango_layout_set_attributes(layout_, attributes);
    pango_attr_list_unref(attributes);
    pango_layout_set_wrap(layout_, PANGO_WRAP_WORD_CHAR);
  }
  ~PangoJudge() {
    g_object_unref(layout_);
    g_object_unref(context_);
    g_object_unref(map_);
  }

  std::vector<std::string> BreakLines(const std::string& text, int width) {
    pango_layout_set_text(layout_, text.c_str(), -1);
    pango_layout_set_width(layout_, width * PANGO_SCALE);
    std::vector<std::string> lines;
    for (int i = 0; i < pango_layout_get_line_count(layout_); ++i) {
      const PangoLayoutLine* line = pango_layout_get_line_readonly(layout_, i);
      lines.push_back(
          text.substr(static_cast<size_t>(line->start_index), static_cast<size_t>(line->length)));
      while (lines.back().ends_with(' ')) lines.back().pop_back();
    }
    return lines;
  }

 private:
  PangoFontMap* map_;
  PangoContext* context_;
  PangoLayout* layout_;
};

TEST(TextLayouter, BreaksLatinTextAsPangoDoes) {
  std::mt19937 random(21);
  PangoJudge judge;
  for (int i = 0; i < 500; ++i) {
    std::string text;
    for (size_t words = 1 + random() % 30; words > 0; --words) {
      text += RandomText(random, 1, 12, "aabcdeefghiijklmnoopqrstuuvwxyzAEIMW");
      if (words > 1) text += ' ';
    }
    const int width = 2048 + static_cast<int>(random() % 18000);  // from the widest letter on
    SCOPED_TRACE(text + " at " + std::to_string(width));
    const auto runs = LayOut(Request(FromUtf8(text), 2048), {0, 0, static_cast<float>(width), 0});
    ASSERT_EQ(LinesOf(runs), judge.BreakLines(text, width));
  }
}

// Each run with the pen's start, in whole units.
std::string Describe(const std::vector<PlacedRun>& runs) {
  std::ostringstream text;
  for (const PlacedRun& run : runs) {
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
    int alignment, lineAlignment, trimming;
    uint32_t flags;
    RectangleF area;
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
  EXPECT_NEAR(runs[0].origin.x, 16.67, 0.01);
  EXPECT_NEAR(runs[0].width, 240 * 1.03, 0.1);
  EXPECT_NEAR(runs[0].spacing, 60 * 0.03, 0.01);
  EXPECT_EQ(LinesOf(LayOut(request, {0, 0, 281, 300})), (std::vector<std::string>{"abcd"}));
  EXPECT_EQ(LinesOf(LayOut(request, {0, 0, 280, 300})), (std::vector<std::string>{"abc", "d"}));
}

TEST(TextLayouter, BreaksLinesAsReadAndPlacesThemAsSeen) {
  const struct {
    const char16_t *read, *seen;
  } cases[] = {
      {u"אב גד", u"דג בא"},
      {u"ab (גד) 12", u"ab (דג) 12"},
      {u"אב (ab) 12", u"12 (ab) בא"},
      // Joined before the order changes: the letters of "beit", and lam and alef as one.
      {u"\u0628\u064A\u062A", u"\uFE96\uFEF4\uFE91"},
      {u"\u0644\u0627", u"\uFEFB"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(LinesOf(LayOut(Request(c.read), {0, 0, 0, 0})), std::vector{ToUtf8(c.seen)});
  }
  EXPECT_EQ(LinesOf(LayOut(Request(u"אב גד"), {0, 0, 20, 0})),
            (std::vector<std::string>{"בא", "דג"}));
}

TEST(TextLayouter, EndlessWordsTakeNoLongerThanOthers) {
  const std::clock_t start = std::clock();
  // One character on each line: all from one font, and every other one from another.
  for (const TextView letters : {u"aa", u"אא", u"a\u0915"}) {
    TextLayoutRequest request = Request({});
    while (request.text.size() < 65'536) request.text += letters;
    request.format.trimming = 0;
    EXPECT_EQ(LayOut(request, {0, 0, 1, 1}).size(), 65'536u);
    request.text += u'b';
    EXPECT_THROW(LayOut(request, {0, 0, 1, 1}), ArgumentException);
  }
  // Half a second, where measuring the rest of the word for each line takes half a minute.
  EXPECT_LT(std::clock() - start, 6 * CLOCKS_PER_SEC);
}

TEST(TextLayouter, EveryCharacterFindsAFaceThatHasIt) {
  const Text text =
      u"Grüße Žluťoučký Ελλάδα Привет Հայերեն ქართული עברית العربية हिन्दी। বাংলা॥ தமிழ் ไทย "
      u"አማርኛ 中文、Ｚ ひらがな カタカナ 한국어 ≠ ☎ 🂡";
  for (const TextView family : {u"Liberation Sans", u"Liberation Serif", u"DejaVu Sans Mono"}) {
    TextLayoutRequest request = Request(text);
    request.font = MakeFont(family, 10);
    for (const PlacedRun& run : LayOut(request, {0, 0, 0, 0})) {
      for (CodePointEnumerator points(run.text); points.MoveNext();) {
        if (IsNeverDrawn(points.Current())) continue;
        const auto glyph = run.font->Face().glyphMap->GetGlyph(points.Current());
        EXPECT_TRUE(glyph && glyph->glyphId != 0)
            << ToUtf8(run.text) << " in " << ToUtf8(run.font->FamilyName());
      }
    }
  }
}

}  // namespace
}  // namespace korvo::text
