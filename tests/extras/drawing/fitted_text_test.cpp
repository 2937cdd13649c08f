/*
 * Checks how many characters and lines of a text fit into a given size.
 */
#include "extras/drawing/fitted_text.h"

#include <gtest/gtest.h>

namespace korvo::drawing {
namespace {

TEST(FittedText, CountsWhatFits) {
  const text::Font font = text::Font::FromFamily(u"DejaVu Sans", 0, 10);
  const SizeF line = MeasureStringSize(u"1234", font);
  // A height of 1 is less than a line, yet the first line counts.
  const FittedText all = MeasureStringFitted(u"1234", font, {line.width, 1});
  EXPECT_EQ(all.characters, 4);
  EXPECT_EQ(all.lines, 1);
  const FittedText some =
      MeasureStringFitted(u"1234 1234 1234", font, {line.width + 0.1f, 2.5f * line.height});
  EXPECT_EQ(some.lines, 2);
  // Two lines of four; the blanks at the breaks aren't counted.
  EXPECT_EQ(some.characters, 8);
  EXPECT_FLOAT_EQ(some.size.height, 2 * line.height);
}

}  // namespace
}  // namespace korvo::drawing
