#include "drawing/text_layout.h"

#include <algorithm>

#include "drawing/font_resolver.h"

namespace korvo::drawing {

namespace {

bool IsSpace(char32_t codePoint) {
  return codePoint <= U' ' || codePoint == 0x7F || codePoint == 0x3000;
}

struct GlyphRange {
  size_t first = 0, end = 0;
};

// Breaks at the last space that fits, or within a word that does not fit alone.
std::vector<GlyphRange> BreakLine(const PlacedLine& line, float width) {
  const auto& glyphs = line.glyphs;
  std::vector<GlyphRange> ranges;
  size_t start = 0, space = 0;
  for (size_t i = 0; i < glyphs.size(); ++i) {
    if (glyphs[i].isSpace) {
      space = i;
      continue;
    }
    while (i > start && line.InkWidth(start, i) > width) {
      const size_t end = space > start ? space : i;
      ranges.push_back({start, end});
      start = end;
      while (glyphs[start].isSpace) ++start;
    }
  }
  ranges.push_back({start, glyphs.size()});
  for (GlyphRange& range : ranges) {
    while (range.end > range.first && glyphs[range.end - 1].isSpace) --range.end;
  }
  return ranges;
}

}  // namespace

std::vector<TextView> SplitLines(TextView text) {
  std::vector<TextView> lines;
  for (size_t start = 0;;) {
    const size_t end = text.find(u'\n', start);
    lines.push_back(text.substr(start, end - start));
    if (end == TextView::npos) return lines;
    start = end + 1;
  }
}

float PlacedLine::InkLeft() const { return glyphs.empty() ? 0 : glyphs.front().inkLeft; }

float PlacedLine::InkWidth(size_t first, size_t last) const {
  return std::max(glyphs[last].inkRight - glyphs[first].inkLeft, 0.0f);
}

PlacedLine PlaceGlyphs(TextView line, const text::Font& font) {
  const auto own = FontResolver::GetTypeface(font);
  PlacedLine placed;
  for (size_t position = 0; position < line.size();) {
    PlacedGlyph glyph;
    glyph.position = position;
    const char32_t codePoint = NextCodePoint(line, position);
    glyph.isSpace = IsSpace(codePoint);
    glyph.typeface = own;
    glyph.glyph = own->GlyphOf(glyph.isSpace ? U' ' : codePoint);
    if (glyph.glyph == 0 && !glyph.isSpace) {
      if (const auto other = raster::Typeface::ForCharacter(codePoint)) {
        glyph.typeface = other;
        glyph.glyph = other->GlyphOf(codePoint);
      }
    }
    const raster::GlyphExtents extents = glyph.typeface->Measure(glyph.glyph);
    glyph.x = placed.advance;
    glyph.inkLeft = glyph.x + extents.bounds.x * font.Size();
    glyph.inkRight = glyph.inkLeft + extents.bounds.width * font.Size();
    placed.advance += extents.advance * font.Size();
    placed.glyphs.push_back(std::move(glyph));
  }
  return placed;
}

RectangleF MeasureStringBounds(TextView text, const text::Font& font, const TextFormat& format) {
  if (text.empty()) return {};
  const auto typeface = FontResolver::GetTypeface(font);
  RectangleF bounds{0, -typeface->Ascent() * font.Size(), 0, 0};
  for (const TextView line : SplitLines(text)) {
    const PlacedLine placed = PlaceGlyphs(line, font);
    if (!format.measureTrailingSpaces && bounds.height == 0) bounds.x = placed.InkLeft();
    bounds.width =
        std::max(bounds.width, format.measureTrailingSpaces ? placed.advance : placed.InkWidth());
    bounds.height += typeface->LineSpacing() * font.Size();
  }
  return bounds;
}

SizeF MeasureStringSize(TextView text, const text::Font& font, const TextFormat& format) {
  return MeasureStringBounds(text, font, format).Size();
}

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

std::vector<TextLine> WrapLines(TextView text, const text::Font& font, float width) {
  std::vector<TextLine> lines;
  if (text.empty()) return lines;
  const float height = MeasureStringSize(u" ", font).height;
  for (const TextView line : SplitLines(text)) {
    const PlacedLine placed = PlaceGlyphs(line, font);
    const auto position = [&](size_t glyph) {
      return glyph < placed.glyphs.size() ? placed.glyphs[glyph].position : line.size();
    };
    for (const auto& [first, end] : BreakLine(placed, width)) {
      const size_t begin = position(first);
      lines.push_back({Text(line.substr(begin, position(end) - begin)),
                       {first < end ? placed.InkWidth(first, end - 1) : 0, height}});
    }
  }
  return lines;
}

}  // namespace korvo::drawing
