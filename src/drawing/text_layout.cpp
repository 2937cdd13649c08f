#include "drawing/text_layout.h"

#include <algorithm>

#include "drawing/font_resolver.h"
#include "text/seen_line.h"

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

// The glyphs as a line of their own. Nothing is kerned, so they stay as far apart.
PlacedLine Part(const PlacedLine& line, size_t first, size_t end) {
  PlacedLine part;
  if (first == end) return part;
  part.typefaces = line.typefaces;
  const float start = line.glyphs[first].x;
  part.glyphs.assign(line.glyphs.begin() + first, line.glyphs.begin() + end);
  for (PlacedGlyph& glyph : part.glyphs) {
    glyph.x -= start;
    glyph.inkLeft -= start;
    glyph.inkRight -= start;
  }
  part.advance = (end < line.glyphs.size() ? line.glyphs[end].x : line.advance) - start;
  return part;
}

std::vector<text::LineCharacter> JoinLetters(TextView line, const text::Font& font) {
  const auto own = FontResolver::GetTypeface(font);
  return text::JoinLetters(line, [&](char32_t letter, char32_t form) {
    if (own->GlyphOf(form) != 0) return true;
    return own->GlyphOf(letter) == 0 && FontResolver::GetTypefaceWith(form, font) != nullptr;
  });
}

PlacedLine PlaceInTurn(const std::vector<text::LineCharacter>& characters, const text::Font& font) {
  PlacedLine placed;
  placed.typefaces.push_back(FontResolver::GetTypeface(font));
  std::u32string line;
  line.reserve(characters.size());
  for (const auto& c : characters) line += IsSpace(c.codePoint) ? U' ' : c.codePoint;
  const auto own = placed.typefaces[0]->GlyphsOf(line);

  const float size = font.Size();
  placed.glyphs.reserve(characters.size());
  for (size_t i = 0; i < characters.size(); ++i) {
    const raster::Typeface* typeface = placed.typefaces[0].get();
    raster::CharacterGlyph character = own[i];
    if (character.glyph == 0 && line[i] != U' ') {
      if (auto other = FontResolver::GetTypefaceWith(line[i], font)) {
        typeface = other.get();
        character = other->GlyphsOf({&line[i], 1})[0];
        if (placed.typefaces.back() != other) placed.typefaces.push_back(std::move(other));
      }
    }
    // Marks of Hebrew and Arabic are made for the pen before their letter, others for that after
    // it.
    const PlacedGlyph* letter = placed.glyphs.empty() ? nullptr : &placed.glyphs.back();
    const bool isOverLetter = characters[i].isMark && character.ink.x >= 0 && letter;
    PlacedGlyph glyph{typeface, character.glyph, isOverLetter ? letter->x : placed.advance};
    glyph.inkLeft = glyph.x + character.ink.x * size;
    glyph.inkRight = glyph.inkLeft + character.ink.width * size;
    glyph.inkTop = character.ink.y * size;
    glyph.isSpace = line[i] == U' ';
    glyph.position = characters[i].position;
    if (isOverLetter) {
      glyph.inkRight = std::max(glyph.inkRight, letter->inkRight);
    } else {
      placed.advance += character.advance * size;
    }
    placed.glyphs.push_back(glyph);
  }
  return placed;
}

// At every "\n"; an empty text is one line.
std::vector<TextView> SplitLines(TextView text) {
  std::vector<TextView> lines;
  for (size_t start = 0;;) {
    const size_t end = text.find(u'\n', start);
    lines.push_back(text.substr(start, end - start));
    if (end == TextView::npos) return lines;
    start = end + 1;
  }
}

}  // namespace

float PlacedLine::InkLeft() const { return glyphs.empty() ? 0 : glyphs.front().inkLeft; }

float PlacedLine::InkTop() const {
  float top = 0;
  for (const PlacedGlyph& glyph : glyphs) top = std::min(top, glyph.inkTop);
  return top;
}

float PlacedLine::InkWidth(size_t first, size_t last) const {
  return std::max(glyphs[last].inkRight - glyphs[first].inkLeft, 0.0f);
}

std::vector<GlyphRun> PlacedLine::RunsFrom(PointF pen) const {
  std::vector<GlyphRun> runs;
  for (const PlacedGlyph& glyph : glyphs) {
    if (glyph.isSpace) continue;
    if (runs.empty() || runs.back().typeface != glyph.typeface)
      runs.push_back({glyph.typeface, {}});
    runs.back().glyphs.push_back({glyph.glyph, {pen.x + glyph.x, pen.y}});
  }
  return runs;
}

PlacedLine PlaceGlyphs(TextView line, const text::Font& font) {
  return PlaceInTurn(text::InSeenOrder(line, JoinLetters(line, font)), font);
}

SizeF MeasureStringSize(TextView text, const text::Font& font) {
  if (text.empty()) return {};
  const float lineSpacing = FontResolver::GetTypeface(font)->LineSpacing() * font.Size();
  SizeF size;
  for (const TextView line : SplitLines(text)) {
    size.width = std::max(size.width, PlaceGlyphs(line, font).InkWidth());
    size.height += lineSpacing;
  }
  return size;
}

float MeasureAscent(const text::Font& font) {
  return FontResolver::GetTypeface(font)->Ascent() * font.Size();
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
  const float height = FontResolver::GetTypeface(font)->LineSpacing() * font.Size();
  for (const TextView line : SplitLines(text)) {
    const PlacedLine placed = PlaceInTurn(JoinLetters(line, font), font);
    const bool isSeenAsTyped = text::IsSeenAsTyped(line);
    const auto position = [&](size_t glyph) {
      return glyph < placed.glyphs.size() ? placed.glyphs[glyph].position : line.size();
    };
    for (const auto& [first, end] : BreakLine(placed, width)) {
      const size_t begin = position(first);
      const TextView part = line.substr(begin, position(end) - begin);
      PlacedLine glyphs = isSeenAsTyped ? Part(placed, first, end) : PlaceGlyphs(part, font);
      const float width = glyphs.InkWidth();
      const bool cutsWord = end < placed.glyphs.size() && !placed.glyphs[end].isSpace;
      lines.push_back({Text(part), {width, height}, std::move(glyphs), cutsWord});
    }
  }
  return lines;
}

}  // namespace korvo::drawing
