/*
 * Draws a bar pattern in black on white by filling the rectangles that the generator lays out for
 * it.
 */
#pragma once

#include "generator/pattern.h"
#include "tests/support/gray_picture.h"

namespace korvo::generator {

// The bare symbol with white around it, for a judge to read.
inline peers::GrayPicture DrawPattern(std::string_view pattern, int moduleWidth = 2,
                                      int barHeight = 40) {
  const ElementSizes sizes{moduleWidth, 3 * moduleWidth, barHeight, barHeight / 2, barHeight / 3};
  const Size size = MeasurePattern(pattern, sizes);
  // Ten modules on each side, 20 pixels by default. Bars are placed relative to this margin, so
  // both must change together.
  const int quiet = 10 * moduleWidth;
  peers::GrayPicture picture(size.width + 2 * quiet, size.height + 2 * quiet);
  for (const Rectangle& bar : LayOutBars(pattern, sizes)) {
    for (int y = bar.y; y < bar.Bottom(); ++y) {
      std::fill_n(&picture.At(quiet + bar.x, quiet + y), bar.width, uint8_t{0});
    }
  }
  return picture;
}

}  // namespace korvo::generator
