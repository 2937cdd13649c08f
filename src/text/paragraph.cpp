/*
 * Lays out a text once, when a Paragraph is made, and cuts lines from that result later. The
 * constructor takes one of two ways: glyphs set one behind the other, kept in typed_, or a
 * ShapedText, kept in shaped_. Line() tells by shaped_ which way was taken and asks that result
 * for the units between two positions.
 */
#include "text/paragraph.h"

#include <algorithm>
#include <utility>

#include "text/code_points.h"
#include "text/font_resolver.h"
#include "text/shaped_text.h"

namespace korvo::text {
namespace {

UBiDiLevel LevelOf(Paragraph::Direction direction) {
  switch (direction) {
    case Paragraph::Direction::kLeftToRight:
      return UBIDI_LTR;
    case Paragraph::Direction::kRightToLeft:
      return UBIDI_RTL;
    case Paragraph::Direction::kOfFirstLetter:
      break;
  }
  return UBIDI_DEFAULT_LTR;
}

PlacedLine PlaceAsTyped(TextView text, const Font& font) {
  PlacedLine placed;
  placed.typefaces.push_back(FontResolver::GetTypeface(font));
  std::u32string characters;
  std::vector<size_t> positions;
  characters.reserve(text.size());
  positions.reserve(text.size());
  for (size_t at = 0; at < text.size();) {
    const size_t position = at;
    const char32_t codePoint = NextCodePoint(text, at);
    if (IsNeverDrawn(codePoint)) continue;
    characters += IsSpace(codePoint) ? U' ' : codePoint;
    positions.push_back(position);
  }
  // From here on `characters`, `positions` and `own` share one index. What is never drawn was left
  // out of all three, so an index is not a position in the text.
  const auto own = placed.typefaces[0]->GlyphsOf(characters);

  placed.glyphs.reserve(characters.size());
  for (size_t i = 0; i < characters.size(); ++i) {
    const raster::Typeface* typeface = placed.typefaces[0].get();
    raster::CharacterGlyph character = own[i];
    const bool isSpace = characters[i] == U' ';
    // Glyph 0 means that the typeface lacks the character. A space keeps what the font gives for
    // it, so no other typeface is searched.
    if (character.glyph == 0 && !isSpace) {
      if (auto other = FontResolver::GetTypefaceWith(characters[i], font)) {
        typeface = other.get();
        character = other->GlyphsOf({&characters[i], 1})[0];
        // Glyphs hold bare pointers, so the line must own each typeface it uses.
        if (placed.typefaces.back() != other) placed.typefaces.push_back(std::move(other));
      }
    }
    placed.Append(*typeface, {character, {}, positions[i]}, font.Size(), isSpace);
  }
  placed.MeasureInk();
  return placed;
}

}  // namespace

Paragraph::Paragraph(TextView text, const Font& font, Direction direction) {
  if (direction != Direction::kRightToLeft && !ShapedText::IsNeededFor(text)) {
    typed_ = PlaceAsTyped(text, font);
    return;
  }
  Text prepared(text);
  // One unit takes the place of one unit, so positions stay those of the typed text.
  std::ranges::replace_if(prepared, IsSpace, u' ');
  shaped_ = std::make_unique<const ShapedText>(std::move(prepared), font, LevelOf(direction));
}

Paragraph::~Paragraph() = default;

PlacedLine Paragraph::Line(size_t first, size_t end) const {
  if (shaped_) return shaped_->Line(first, end);
  // Glyph positions rise but may have gaps. With glyphs at 0 and 2, position 1 finds the second
  // glyph.
  const auto at = [&](size_t position) {
    return std::ranges::lower_bound(typed_.glyphs, position, {}, &PlacedGlyph::position) -
           typed_.glyphs.begin();
  };
  return typed_.Part(static_cast<size_t>(at(first)), static_cast<size_t>(at(end)));
}

PlacedLine PlaceGlyphs(TextView line, const Font& font) {
  return Paragraph(line, font).Line(0, line.size());
}

}  // namespace korvo::text
