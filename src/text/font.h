#pragma once

#include <memory>

#include "common/text.h"
#include "text/font_face.h"

namespace korvo::text {

// The lengths of a font, in the units of its size.
class FontMeasurer {
 public:
  float Ascent() const { return ascent_; }    // above the baseline
  float Descent() const { return descent_; }  // below the baseline, positive
  float Height() const { return height_; }    // of a line without leading
  float LineSpacing() const { return lineSpacing_; }

  // How far the pen moves for one character at a size: to the right, or down for vertical text.
  // Characters that the face lacks count as its default glyph.
  float MeasureChar(char32_t codePoint, float size) const;

 private:
  friend class Font;
  FontMeasurer(const FontFace& face, bool vertical, bool cjkLineMetrics, float size);

  const FontFace* face_;
  bool vertical_;
  float ascent_, descent_, height_, lineSpacing_;
};

// A face at a size: what texts are measured and drawn with. The size is that of the em, in
// whatever units its user draws in. A font is a small value that shares its face.
class Font {
 public:
  // `style` are FontStyle bits; a bold that the face lacks is drawn by thicker strokes.
  // `cjkLineMetrics` gives the lines of Chinese, Japanese and Korean faces more room. Throws
  // without a face or with a size that is not finite.
  Font(int style, std::shared_ptr<const FontFace> face, float size, bool vertical = false,
       bool cjkLineMetrics = true);

  // A font whose face is looked up when it is first needed, so that there may be none as long as no
  // text is drawn. Takes what FontFamilyRegistry::GetFamily finds, and throws what it throws.
  static Font FromFamily(TextView familyName, int style, float size);

  const FontFace& Face() const;
  const Text& FamilyName() const { return Face().familyName; }
  int Style() const { return style_; }
  float Size() const { return size_; }
  bool IsVertical() const { return vertical_; }
  bool HasSyntheticBold() const;

  FontMeasurer GetMeasurer() const { return {Face(), vertical_, cjkLineMetrics_, size_}; }
  // The width of a text on one line, without kerning.
  float MeasureString(TextView text) const;
  float FontUnitsToSize(int units) const;

  float StrikeoutPosition() const { return FontUnitsToSize(Face().strikeoutPosition); }
  float StrikeoutThickness() const { return FontUnitsToSize(Face().strikeoutSize); }

  // Makes the font and all its lengths larger.
  void Scale(float factor);

 private:
  class FaceChoice;
  Font(int style, std::shared_ptr<FaceChoice> face, float size, bool vertical, bool cjkLineMetrics);

  std::shared_ptr<FaceChoice> face_;  // shared by copies, also on other threads
  int style_;
  float size_;
  bool vertical_, cjkLineMetrics_;
};

}  // namespace korvo::text
