/*
 * Measures how much of a text fits into a box, wrapping it only when its widest line is too wide.
 */
#include "extras/drawing/fitted_text.h"

#include <algorithm>

namespace korvo::drawing {

FittedText MeasureStringFitted(TextView text, const text::Font& font, SizeF layout) {
  const SizeF whole = MeasureStringSize(text, font);
  if (whole.width <= layout.width) return {whole, static_cast<int>(text.size()), 1};
  FittedText fitted;
  for (const TextLine& line : WrapLines(text, font, layout.width)) {
    if (fitted.size.height + line.size.height > layout.height) break;
    fitted.size.width = std::max(fitted.size.width, line.size.width);
    fitted.size.height += line.size.height;
    fitted.characters += static_cast<int>(line.text.size());
    ++fitted.lines;
  }
  return fitted;
}

}  // namespace korvo::drawing
