/*
 * Measures text with a face at a size. Copies of a Font share one FaceChoice, which holds the face
 * or looks it up by family name when it is first asked for. Font then hands the face to a
 * FontMeasurer, which turns design units into units of the font's size.
 */
#include "text/font.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <utility>

#include "common/errors.h"
#include "text/code_points.h"
#include "text/font_family_registry.h"

namespace korvo::text {
namespace {

std::shared_ptr<const FontFace> CheckFace(std::shared_ptr<const FontFace> face) {
  if (!face) throw ArgumentNullException("A font needs a face.");
  return face;
}

// Zero and negative sizes pass; NaN and infinities do not.
float CheckSize(float size) {
  if (!std::isfinite(size)) {
    throw ArgumentOutOfRangeException("The font size " + std::to_string(size) + " is not finite.");
  }
  return size;
}

// Shares out what the line is higher than the em, and adds up to 0.3 of the height as leading.
LineMetrics WidenForCjk(const LineMetrics& line, int unitsPerEm) {
  // For an ascent of 900, a descent of 200 and an em of 1000, the excess is 100: the ascent
  // becomes 950, the descent 250, the leading 330 - 100 = 230 and the line spacing 1430. An odd
  // unit of the excess goes to the descent.
  const int height = line.ascent + line.descent;
  const int excess = height - unitsPerEm;
  LineMetrics wide;
  wide.ascent = line.ascent + excess / 2;
  wide.descent = line.descent + (excess - excess / 2);
  const int leading = static_cast<int>(height * 0.3) - excess;
  wide.lineSpacing = wide.ascent + wide.descent + std::max(leading, 0);
  // Doubles the descent if the line has room for it. With 880 and 120 on an em of 1000, the
  // spacing is 1300 and 880 + 240 fits; in the example above, 950 + 500 does not.
  if (wide.ascent + 2 * wide.descent <= wide.lineSpacing) wide.descent *= 2;
  return wide;
}

}  // namespace

// Keeps the address of the face, which must outlive the measurer. The line's lengths are fixed
// here for `size`, whereas MeasureChar takes a size of its own.
FontMeasurer::FontMeasurer(const FontFace& face, bool vertical, bool cjkLineMetrics, float size)
    : face_(&face), vertical_(vertical) {
  const LineMetrics line = cjkLineMetrics && face.isEastAsian
                               ? WidenForCjk(face.lineMetrics, face.unitsPerEm)
                               : face.lineMetrics;
  const float scale = size / static_cast<float>(face.unitsPerEm);
  ascent_ = static_cast<float>(line.ascent) * scale;
  descent_ = static_cast<float>(line.descent) * scale;
  height_ = static_cast<float>(line.ascent + line.descent) * scale;
  lineSpacing_ = static_cast<float>(line.lineSpacing) * scale;
}

float FontMeasurer::MeasureChar(char32_t codePoint, float size) const {
  if (IsNeverDrawn(codePoint)) return 0;
  const GlyphInfo glyph = face_->glyphMap->GetGlyphOrDefault(codePoint);
  const int advance = vertical_ ? glyph.advanceHeight : glyph.advanceWidth;
  return static_cast<float>(advance) * size / static_cast<float>(face_->unitsPerEm);
}

class Font::FaceChoice {
 public:
  explicit FaceChoice(std::shared_ptr<const FontFace> face) : face_(std::move(face)) {}
  FaceChoice(TextView familyName, int style) : familyName_(familyName), style_(style) {}

  // The lock lets copies on several threads ask at once. If the lookup throws, `face_` stays empty
  // and the next call tries again. Once set it is not replaced, so the reference holds beyond the
  // lock.
  const FontFace& Get() {
    const std::lock_guard lock(mutex_);
    if (!face_) face_ = FontFamilyRegistry::GetInstance().GetFamily(familyName_, style_);
    return *face_;
  }

 private:
  std::mutex mutex_;
  std::shared_ptr<const FontFace> face_;
  Text familyName_;
  int style_ = kRegular;
};

Font::Font(int style, std::shared_ptr<FaceChoice> face, float size, bool vertical,
           bool cjkLineMetrics)
    : face_(std::move(face)),
      style_(style),
      size_(CheckSize(size)),
      vertical_(vertical),
      cjkLineMetrics_(cjkLineMetrics) {}

// The face is checked before it is wrapped, since FaceChoice takes an empty one as a sign to look
// up a family.
Font::Font(int style, std::shared_ptr<const FontFace> face, float size, bool vertical,
           bool cjkLineMetrics)
    : Font(style, std::make_shared<FaceChoice>(CheckFace(std::move(face))), size, vertical,
           cjkLineMetrics) {}

Font Font::FromFamily(TextView familyName, int style, float size) {
  return Font(style, std::make_shared<FaceChoice>(familyName, style), size, false, true);
}

const FontFace& Font::Face() const { return face_->Get(); }

// Tests the style first, so a font that is not to be bold needs no face for the answer.
bool Font::HasSyntheticBold() const {
  return (style_ & kBold) != 0 && (Face().style & kBold) == 0 && Face().weightAtMost600;
}

float Font::MeasureString(TextView text) const {
  const FontMeasurer measurer = GetMeasurer();
  float width = 0;
  // NextCodePoint moves `i` on, by two units for a surrogate pair.
  for (size_t i = 0; i < text.size();) {
    width += measurer.MeasureChar(NextCodePoint(text, i), size_);
  }
  return width;
}

float Font::FontUnitsToSize(int units) const {
  return static_cast<float>(units) * size_ / static_cast<float>(Face().unitsPerEm);
}

// Throws before it assigns, so a factor that makes the size overflow leaves the font as it was.
void Font::Scale(float factor) { size_ = CheckSize(size_ * factor); }

}  // namespace korvo::text
