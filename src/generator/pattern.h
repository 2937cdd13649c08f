#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "common/geometry.h"
#include "raster/indexed_picture.h"
#include "symbology/element_patterns.h"

// A pattern is an encoded symbol: rows from the top, parted by '\n', all of one length, each
// element one character:
//   '1' '2'      a bar one module or the wide width wide; bars in a row make one bar
//   '0' '*'      a space one module or the wide width wide
//   '.'          a short bar at the foot of the row, one module wide
//   'A' 'D' 'T'  ascender, descender and tracker of four-state codes ('1' is the full bar)
namespace korvo::generator {

enum class First { Bar, Space };

// Elements of any width, one character for each module: 0x213 is "110111".
void AppendModules(std::string& pattern, symbology::Widths widths, First first = First::Bar);
// Elements of two widths, one character each: 0x131 is "1*1". Whatever is not 1 is wide.
void AppendNarrowWide(std::string& pattern, symbology::Widths widths, First first = First::Bar);

// In pixels.
struct ElementSizes {
  int moduleWidth = 1;
  int wideWidth = 1;
  int barHeight = 1;  // of one row
  int shortBarHeight = 0;
  int fourStateOffset = 0;  // by how much an ascender or descender is shorter than a full bar
};

Size MeasurePattern(std::string_view pattern, const ElementSizes& sizes);

// Adds rows to a picture up to a height: the symbol from `corner` on in the second colour, on the
// first.
void DrawPattern(std::string_view pattern, const ElementSizes& sizes, Point corner, int height,
                 raster::IndexedPicture& picture);

// The dark rectangles, seen from the upper left corner of the symbol.
std::vector<Rectangle> LayOutBars(std::string_view pattern, const ElementSizes& sizes);

}  // namespace korvo::generator
