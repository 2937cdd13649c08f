#pragma once

#include <memory>

#include "common/text.h"
#include "text/font.h"
#include "text/placed_line.h"

namespace korvo::text {

class ShapedText;

// A text without line breaks, ready to be cut into lines.
//
// Latin, Greek and Cyrillic letters and the signs of East Asia stand one behind the other, each as
// wide as its glyph. Letters of other scripts are joined, reordered and stacked, and run from right
// to left where they do so.
// Characters that the font lacks come from another one. Control characters are spaces.
class Paragraph {
 public:
  enum class Direction { kOfFirstLetter, kLeftToRight, kRightToLeft };

  Paragraph(TextView text, const Font& font, Direction direction = Direction::kOfFirstLetter);
  ~Paragraph();
  Paragraph(const Paragraph&) = delete;
  Paragraph& operator=(const Paragraph&) = delete;

  // The units from first to end as a line of their own.
  PlacedLine Line(size_t first, size_t end) const;

 private:
  PlacedLine typed_;  // all of a text that needs no shaping
  std::unique_ptr<const ShapedText> shaped_;
};

// A text as one line.
PlacedLine PlaceGlyphs(TextView line, const Font& font);

}  // namespace korvo::text
