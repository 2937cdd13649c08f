/*
 * Checks that measuring, drawing and wrapping of text agree with one another. Texts are drawn into
 * a bitmap and the ink found there is compared with the measured size; wrapped lines are compared
 * as UTF-8, which keeps failures readable. Widths come from MeasureStringSize instead of fixed
 * numbers, so the tests don't depend on exact glyph widths. The samples include Hebrew, Arabic,
 * Thai, Hindi and Chinese, where letters join, carry marks or break by rules of their own.
 */
#include "drawing/text_layout.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "drawing/image.h"
#include "raster/canvas.h"
#include "text/paragraph.h"

namespace korvo::drawing {
namespace {

using testing::ElementsAre;

text::Font MakeFont(float size, int style = 0) {
  return text::Font::FromFamily(u"DejaVu Sans", style, size);
}

// The smallest rectangle around everything that is not white.
Rectangle Ink(const Bitmap& image) {
  // The bounds start inside out, so the first inked pixel sets all four. Right and bottom lie one
  // past the last pixel. An image that is all white gives a negative size.
  int left = image.Width(), top = image.Height(), right = 0, bottom = 0;
  for (int y = 0; y < image.Height(); ++y) {
    for (int x = 0; x < image.Width(); ++x) {
      if (image.GetPixel(x, y) == 0xFFFFFFFF) continue;
      left = std::min(left, x), right = std::max(right, x + 1);
      top = std::min(top, y), bottom = std::max(bottom, y + 1);
    }
  }
  return {left, top, right - left, bottom - top};
}

TEST(TextLayout, DrawsTextsWhereTheyWereMeasured) {
  const text::Font font = MakeFont(40);
  for (const TextView text : {u"1234567", u"Äpfel (01)", u"j", u"漢字 abc",
                              u"\u05D1\u05B8\u05E8\u05B8 12", u"\u0633\u0644\u0627\u0645\u064E"}) {
    Bitmap image(500, 100);
    raster::Canvas canvas(image.Pixels());
    canvas.Clear(0xFFFFFFFF);
    const text::PlacedLine line = text::PlaceGlyphs(text, font);
    const float top = 20, left = 10;
    // Subtracting ink.x puts the leftmost ink at x = 10, even for a letter such as j that may
    // reach left of its origin. The baseline lies one ascent below the top. Each run names its own
    // typeface, as one line may need several.
    for (const text::GlyphRun& run :
         line.RunsFrom({left - line.ink.x, top + MeasureAscent(font)})) {
      canvas.DrawGlyphs(*run.typeface, font.Size(), false, run.glyphs, {});
    }
    const SizeF size = MeasureStringSize(text, font);
    const Rectangle ink = Ink(image);
    // The measured width is that of the ink, give or take smoothed edges. The height is that of a
    // line, so the ink only has to stay within it.
    EXPECT_NEAR(ink.width, size.width, 2.5) << ToUtf8(text);
    EXPECT_NEAR(ink.x, left, 1.5) << ToUtf8(text);
    EXPECT_GE(ink.y, top - 1) << ToUtf8(text);
    EXPECT_LE(ink.Bottom(), top + size.height + 1) << ToUtf8(text);
  }
}

// Also checks that each line fits the width, with 0.01 for rounding. Pass false for isWideEnough
// where the width is too small for even one letter.
std::vector<std::string> Wrap(TextView text, float width, const text::Font& font = MakeFont(10),
                              bool isWideEnough = true) {
  std::vector<std::string> lines;
  for (const TextLine& line : WrapLines(text, font, width)) {
    if (isWideEnough) {
      EXPECT_LE(line.size.width, width + 0.01f) << ToUtf8(line.text);
    }
    lines.push_back(ToUtf8(line.text));
  }
  return lines;
}

TEST(TextLayout, WrapsAtSpacesAndCutsLongWords) {
  const float width = MeasureStringSize(u"12345678", MakeFont(10)).width + 1;
  // An empty text has no lines, not one empty line.
  EXPECT_THAT(Wrap(u"", width), ElementsAre());
  EXPECT_THAT(Wrap(u"1234 678 12345", width), ElementsAre("1234 678", "12345"));
  // All blanks at a break are dropped, here three of them.
  EXPECT_THAT(Wrap(u"1234   678 1", width), ElementsAre("1234", "678 1"));
  // Words too long for a line are cut after the eighth digit; the rest, 7890, shares its line with
  // the next word.
  EXPECT_THAT(Wrap(u"12345678901234567890 1", width),
              ElementsAre("12345678", "90123456", "7890 1"));
  // Two line feeds in a row leave an empty line between them, and the blank at the end is lost.
  EXPECT_THAT(Wrap(u"12\n\n34 ", width), ElementsAre("12", "", "34"));
}

// The lines follow the text as typed; each is then drawn from right to left.
TEST(TextLayout, WrapsTextsThatRunFromRightToLeft) {
  const Text word = u"\u05D0\u05D1\u05D2\u05D3", last = u"\u05D4\u05D5";
  // Room for the word and the number but not for the last word, which must therefore come second
  // in the list though it is drawn from right to left.
  const float width = MeasureStringSize(word + u" 12", MakeFont(10)).width + 1;
  EXPECT_THAT(Wrap(word + u" 12 " + last, width), ElementsAre(ToUtf8(word + u" 12"), ToUtf8(last)));
}

// Lines are measured as they are drawn: in its own width, no word is cut.
TEST(TextLayout, KeepsWordsOfAllScriptsWhole) {
  // A size that is not whole gives widths with fractions, where differences in rounding would
  // show.
  const text::Font font = MakeFont(10.7f);
  for (const TextView word : {u"\u05D5\u05D9\u05D6\u05D4", u"\u0627\u0644\u0633\u0644\u0627\u0645",
                              u"\u0645\u0631\u062D\u0628\u0627", u"\u0E17\u0E35\u0E48",
                              u"\u0939\u093F\u0928\u094D\u0926\u0940", u"Undeliverable"}) {
    // No slack is added: if wrapping measured even slightly wider than MeasureStringSize, the word
    // would be cut.
    const float width = MeasureStringSize(word, font).width;
    const Text twice = Text(word) + u" " + Text(word);
    EXPECT_THAT(Wrap(twice, width, font), ElementsAre(ToUtf8(word), ToUtf8(word)));
  }
}

// Thai puts no blanks between words, Chinese none anywhere; marks never leave their letter.
TEST(TextLayout, CutsLongWordsWhereTheirScriptEndsLines) {
  const text::Font font = MakeFont(10);
  const auto widthOf = [&](TextView text) { return MeasureStringSize(text, font).width + 2; };
  // Eight of the ten characters fit, but that would end the line inside the second word, so the
  // break moves back to the end of the first.
  EXPECT_THAT(Wrap(u"\u0E2A\u0E27\u0E31\u0E2A\u0E14\u0E35\u0E04\u0E23\u0E31\u0E1A",
                   widthOf(u"\u0E2A\u0E27\u0E31\u0E2A\u0E14\u0E35\u0E04\u0E23"), font),
              ElementsAre("สวัสดี", "ครับ"));
  // All but the full stop would fit. Neither the full stop nor the closing bracket may begin a
  // line, so the character before them moves down as well.
  EXPECT_THAT(Wrap(u"漢字「漢字」。", widthOf(u"漢字「漢字」"), font),
              ElementsAre("漢字「漢", "字」。"));
  for (const std::string& line :
       Wrap(u"\u0E17\u0E35\u0E48\u0E17\u0E35\u0E48\u0E17\u0E35\u0E48", 1, font, false)) {
    EXPECT_EQ(line, "ที่");
  }
}

}  // namespace
}  // namespace korvo::drawing
