#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "common/geometry.h"
#include "common/matrix.h"
#include "common/path.h"
#include "common/text.h"
#include "raster/coverage.h"

namespace korvo::raster {

// What draws a character: its glyph, 0 where the face lacks it, how far the pen moves, and the ink,
// seen from the pen's position on the baseline.
struct CharacterGlyph {
  uint32_t glyph = 0;
  float advance = 0;
  RectangleF ink = {};
};

// A part of a text in one script and one direction.
struct ShapingPart {
  size_t start = 0, length = 0;  // in UTF-16 units
  std::string_view script;       // by ISO 15924, "Arab" say
  bool isRightToLeft = false;
  bool isPlain = false;  // without kerning and ligatures
};

struct ShapedGlyph : CharacterGlyph {
  PointF offset;        // from the pen
  size_t position = 0;  // in the text, of the first unit that the glyph stands for
};

struct GlyphAt {
  uint32_t glyph = 0;
  PointF origin;  // on the baseline
};

// One face of a font file, opened for measuring and drawing. All lengths are fractions of the em,
// without hinting, with y growing downwards: times the size in pixels they are pixels. Typefaces
// are shared and may be used by many threads at once.
class Typeface {
 public:
  // Null where the file holds no such face with outlines. The same file and index give the same
  // typeface again.
  static std::shared_ptr<const Typeface> Open(const std::string& path, int faceIndex);
  static std::shared_ptr<const Typeface> Open(std::shared_ptr<const std::vector<uint8_t>> font,
                                              int faceIndex);

  ~Typeface();
  Typeface(const Typeface&) = delete;
  Typeface& operator=(const Typeface&) = delete;

  const std::string& FamilyName() const;
  float Ascent() const;   // above the baseline
  float Descent() const;  // below the baseline, positive
  float LineSpacing() const;

  std::vector<CharacterGlyph> GlyphsOf(std::u32string_view text) const;
  uint32_t GlyphOf(char32_t codePoint) const { return GlyphsOf({&codePoint, 1})[0].glyph; }
  // The part from left to right as it is seen: letters joined, reordered and stacked. What stands
  // around it joins, too, but is not drawn.
  std::vector<ShapedGlyph> Shape(TextView text, const ShapingPart& part) const;
  // The glyph's contours, to be filled by the winding rule; thicker ones for synthetic bold.
  VectorPath Outline(uint32_t glyph, bool embolden) const;
  // The same in pixels, which the matrix leads to. The size is that of the em. Pens are moved to
  // the corner of a pixel, so that a glyph looks the same everywhere; where one is too far away,
  // its glyph is left out.
  std::vector<PlacedInk> Ink(std::span<const GlyphAt> glyphs, float size, bool embolden,
                             const AffineMatrix& matrix) const;

 private:
  struct Native;
  explicit Typeface(std::unique_ptr<Native> native);

  std::unique_ptr<Native> native_;
};

}  // namespace korvo::raster
