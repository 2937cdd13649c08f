#pragma once

#include <memory>
#include <vector>

#include "common/geometry.h"
#include "common/text.h"
#include "raster/typeface.h"
#include "text/font.h"

namespace korvo::drawing {

enum class StringAlignment { kNear = 0, kCenter = 1, kFar = 2 };

// One character set on the baseline.
struct PlacedGlyph {
  const raster::Typeface* typeface = nullptr;  // one of its line's
  uint32_t glyph = 0;
  float x = 0;                      // of the pen
  float inkLeft = 0, inkRight = 0;  // the same where there is none
  float inkTop = 0;                 // negative above the baseline
  bool isSpace = false;
  size_t position = 0;  // in the text
};

// Glyphs of one typeface.
struct GlyphRun {
  const raster::Typeface* typeface;
  std::vector<raster::GlyphAt> glyphs;
};

struct PlacedLine {
  std::vector<std::shared_ptr<const raster::Typeface>> typefaces;
  std::vector<PlacedGlyph> glyphs;
  float advance = 0;

  // From the first ink to the last, of all glyphs or of some.
  float InkLeft() const;
  float InkWidth(size_t first, size_t last) const;
  float InkTop() const;
  // What is to be drawn where the line begins at a pen.
  std::vector<GlyphRun> RunsFrom(PointF pen) const;
  float InkWidth() const { return glyphs.empty() ? 0 : InkWidth(0, glyphs.size() - 1); }
};

// A line of a text, laid out.
struct TextLine {
  Text text;
  SizeF size;
  PlacedLine placed;
  bool cutsWord = false;  // which goes on in the next line
};

struct FittedText {
  SizeF size;
  int characters = 0;  // UTF-16 units
  int lines = 0;
};

// All sizes are in the units of the font's size, which is that of its em.

// As wide as the ink of the widest line, and a line spacing high for each of them. Lines end at
// "\n".
SizeF MeasureStringSize(TextView text, const text::Font& font);
// From the baseline to the top of a line.
float MeasureAscent(const text::Font& font);

// The lines that a text takes at a width, as many as are begun above the height of the layout.
FittedText MeasureStringFitted(TextView text, const text::Font& font, SizeF layout);

// Breaks a text at line breaks and, where it is too wide, at white space, which goes. Words that
// are wider than a line are cut.
std::vector<TextLine> WrapLines(TextView text, const text::Font& font, float width);

// From left to right as the line is seen; see text/seen_line.h. Characters that the font lacks come
// from another one. Control characters are spaces.
PlacedLine PlaceGlyphs(TextView line, const text::Font& font);

}  // namespace korvo::drawing
