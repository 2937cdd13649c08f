#pragma once

#include "drawing/text_layout.h"

namespace korvo::drawing {

struct FittedText {
  SizeF size;
  int characters = 0;  // UTF-16 units
  int lines = 0;
};

// The lines that a text takes at a width, as many as are begun above the height of the layout.
FittedText MeasureStringFitted(TextView text, const text::Font& font, SizeF layout);

}  // namespace korvo::drawing
