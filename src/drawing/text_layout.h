#pragma once

#include <vector>

#include "common/geometry.h"
#include "common/text.h"
#include "text/font.h"
#include "text/placed_line.h"

namespace korvo::drawing {

enum class StringAlignment { kNear = 0, kCenter = 1, kFar = 2 };

// A line of a text, laid out.
struct TextLine {
  Text text;
  SizeF size;  // as wide as its ink and as high as the font's lines
  text::PlacedLine placed;
  bool cutsWord = false;  // which goes on in the next line
};

// All sizes are in the units of the font's size, which is that of its em.

// As wide as the ink of the widest line, and a line spacing high for each of them. Lines end at
// "\n".
SizeF MeasureStringSize(TextView text, const text::Font& font);
// From the baseline to the top of a line.
float MeasureAscent(const text::Font& font);

// Breaks a text at line breaks and, where it is too wide, at white space, which goes. Words that
// are wider than a line are cut: where their script ends lines, else between two letters.
std::vector<TextLine> WrapLines(TextView text, const text::Font& font, float width);

}  // namespace korvo::drawing
