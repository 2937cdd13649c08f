/*
 * Measures and wraps text by splitting it at line feeds and giving each line the same font-wide
 * height. MeasureStringSize takes the lines as they stand, while WrapLines hands each one to the
 * line breaker, which may make several of it. Both return early for an empty text, so it has no
 * lines and no size.
 */
#include "drawing/text_layout.h"

#include <algorithm>

#include "text/font_resolver.h"
#include "text/line_breaker.h"
#include "text/paragraph.h"

namespace korvo::drawing {

namespace {

// At every "\n"; an empty text is one line.
std::vector<TextView> SplitLines(TextView text) {
  std::vector<TextView> lines;
  for (size_t start = 0;;) {
    const size_t end = text.find(u'\n', start);
    // Without a further line feed, end is npos and substr stops at the end of the text. A text
    // "a\n" gives "a" and an empty line.
    lines.push_back(text.substr(start, end - start));
    if (end == TextView::npos) return lines;
    start = end + 1;
  }
}

float MeasureLineSpacing(const text::Font& font) {
  return text::FontResolver::GetTypeface(font)->LineSpacing() * font.Size();
}

}  // namespace

SizeF MeasureStringSize(TextView text, const text::Font& font) {
  if (text.empty()) return {};
  const float lineSpacing = MeasureLineSpacing(font);
  SizeF size;
  for (const TextView line : SplitLines(text)) {
    size.width = std::max(size.width, text::PlaceGlyphs(line, font).ink.width);
    size.height += lineSpacing;
  }
  return size;
}

float MeasureAscent(const text::Font& font) {
  return text::FontResolver::GetTypeface(font)->Ascent() * font.Size();
}

std::vector<TextLine> WrapLines(TextView text, const text::Font& font, float width) {
  std::vector<TextLine> lines;
  if (text.empty()) return lines;
  const float height = MeasureLineSpacing(font);
  for (const TextView line : SplitLines(text)) {
    const text::Paragraph paragraph(line, font);
    for (text::LineBreaker::Line& part :
         text::LineBreaker(line, paragraph, width, font.Size()).Break()) {
      const SizeF size = {part.placed.ink.width, height};
      // The part's positions count from the start of this line, not of the whole text.
      lines.push_back({Text(line.substr(part.first, part.end - part.first)), size,
                       std::move(part.placed), part.cutsWord});
    }
  }
  return lines;
}

}  // namespace korvo::drawing
