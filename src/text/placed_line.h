#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "common/geometry.h"
#include "raster/typeface.h"

namespace korvo::text {

// A glyph on the baseline of its line. All lengths are in the units of the font's size; y grows
// downwards.
struct PlacedGlyph {
  const raster::Typeface* typeface = nullptr;  // one of its line's
  uint32_t glyph = 0;
  PointF pen = {};
  RectangleF ink = {};
  float advance = 0;
  bool isSpace = false;
  size_t position = 0;  // in the text, of the first unit that the glyph stands for
};

// Glyphs of one typeface.
struct GlyphRun {
  const raster::Typeface* typeface;
  std::vector<raster::GlyphAt> glyphs;
};

// A line as it is seen, from left to right.
struct PlacedLine {
  std::vector<std::shared_ptr<const raster::Typeface>> typefaces;  // the font's own first
  std::vector<PlacedGlyph> glyphs;
  float advance = 0;
  RectangleF ink;  // from its first letter to its last, and at least at the baseline

  // Sets a glyph behind the ones before.
  void Append(const raster::Typeface& typeface, const raster::ShapedGlyph& glyph, float size,
              bool isSpace);
  // Some of the glyphs, the first one where the line began.
  PlacedLine Part(size_t first, size_t end) const;
  int CountLetters() const;  // each with its marks
  // For letters that were set one behind the other: from the first to the last.
  void MeasureInk();
  // Adds room behind each letter; its marks stay with it.
  void Spread(float spacing);
  void Scale(float factor);
  // What is to be drawn where the line begins at a pen.
  std::vector<GlyphRun> RunsFrom(PointF pen) const;
};

}  // namespace korvo::text
