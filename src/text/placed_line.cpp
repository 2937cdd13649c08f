/*
 * Builds a line glyph by glyph and then cuts, spreads, scales or draws it. Append sets each glyph
 * at the pen that the advances before it add up to, but leaves the ink of the whole line alone, so
 * MeasureInk has to follow the last Append. Part does this by itself, while Spread and Scale carry
 * the ink along. Glyphs with equal positions next to each other are treated as one letter.
 */
#include "text/placed_line.h"

#include <algorithm>

namespace korvo::text {
namespace {

RectangleF Scaled(const RectangleF& r, float factor) {
  return {r.x * factor, r.y * factor, r.width * factor, r.height * factor};
}

}  // namespace

void PlacedLine::Append(const raster::Typeface& typeface, const raster::ShapedGlyph& glyph,
                        float size, bool isSpace) {
  PlacedGlyph placed{.typeface = &typeface, .glyph = glyph.glyph};
  // The offset shifts this glyph only. The next one starts from the advance, as if there had been
  // no offset.
  placed.pen = {advance + glyph.offset.x * size, glyph.offset.y * size};
  placed.ink = {placed.pen.x + glyph.ink.x * size, placed.pen.y + glyph.ink.y * size,
                glyph.ink.width * size, glyph.ink.height * size};
  placed.advance = glyph.advance * size;
  placed.isSpace = isSpace;
  placed.position = glyph.position;
  glyphs.push_back(placed);
  advance += placed.advance;
}

PlacedLine PlacedLine::Part(size_t first, size_t end) const {
  PlacedLine part;
  part.typefaces = typefaces;
  if (first >= end) return part;
  part.glyphs.assign(glyphs.begin() + static_cast<ptrdiff_t>(first),
                     glyphs.begin() + static_cast<ptrdiff_t>(end));
  // Pens of 10, 15 and 22 with a last advance of 6, cut from 1 to 3, become 0 and 7, and the part
  // advances by 13.
  const float start = part.glyphs.front().pen.x;
  for (PlacedGlyph& glyph : part.glyphs) {
    glyph.pen.x -= start;
    glyph.ink.x -= start;
  }
  part.advance = part.glyphs.back().pen.x + part.glyphs.back().advance;
  part.MeasureInk();
  return part;
}

void PlacedLine::MeasureInk() {
  ink = {};
  if (glyphs.empty()) return;
  // Starting at 0 keeps the baseline inside: ink from -8 to -2 gives a top of -8 and a bottom of
  // 0.
  float top = 0, bottom = 0;
  for (const PlacedGlyph& glyph : glyphs) {
    top = std::min(top, glyph.ink.y);
    bottom = std::max(bottom, glyph.ink.Bottom());
  }
  const float left = glyphs.front().ink.x;
  ink = {left, top, std::max(glyphs.back().ink.Right() - left, 0.0f), bottom - top};
}

int PlacedLine::CountLetters() const {
  int letters = 0;
  for (size_t i = 0; i < glyphs.size(); ++i) {
    letters += i == 0 || glyphs[i].position != glyphs[i - 1].position;
  }
  return letters;
}

void PlacedLine::Spread(float spacing) {
  if (spacing == 0 || glyphs.empty()) return;
  int letter = 0;
  for (size_t i = 0; i < glyphs.size(); ++i) {
    letter += i > 0 && glyphs[i].position != glyphs[i - 1].position;
    const float moved = spacing * static_cast<float>(letter);
    glyphs[i].pen.x += moved;
    glyphs[i].ink.x += moved;
  }
  // The room behind the last letter counts for the advance only. Positions 0, 0, 1 and a spacing
  // of 2 move the glyphs by 0, 0 and 2; the ink grows by 2, the advance by 4.
  ink.width += spacing * static_cast<float>(letter);
  advance += spacing * static_cast<float>(letter + 1);
}

void PlacedLine::Scale(float factor) {
  for (PlacedGlyph& glyph : glyphs) {
    glyph.pen = {glyph.pen.x * factor, glyph.pen.y * factor};
    glyph.ink = Scaled(glyph.ink, factor);
    glyph.advance *= factor;
  }
  advance *= factor;
  ink = Scaled(ink, factor);
}

std::vector<GlyphRun> PlacedLine::RunsFrom(PointF pen) const {
  std::vector<GlyphRun> runs;
  for (const PlacedGlyph& glyph : glyphs) {
    if (glyph.isSpace) continue;
    // Spaces do not split a run, but coming back to an earlier typeface starts a new one, which
    // keeps the glyphs in line order.
    if (runs.empty() || runs.back().typeface != glyph.typeface)
      runs.push_back({glyph.typeface, {}});
    runs.back().glyphs.push_back({glyph.glyph, {pen.x + glyph.pen.x, pen.y + glyph.pen.y}});
  }
  return runs;
}

}  // namespace korvo::text
