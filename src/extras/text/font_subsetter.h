#pragma once

#include <map>
#include <memory>
#include <vector>

#include "common/path.h"
#include "common/stream.h"
#include "text/font_face.h"

namespace korvo::text {

// Makes a font of some glyphs of a face. Whoever writes a text with it asks for each character and
// gets the glyph's number in the new font.
class FontSubsetter {
 public:
  explicit FontSubsetter(std::shared_ptr<const FontFace> face) : face_(std::move(face)) {}
  virtual ~FontSubsetter() = default;

  // The glyph of missing characters. Fonts need it in the first place: ask for it first.
  void AddDefaultGlyph();
  // By its number in the face; the default glyph where the face has none of that number.
  int MapGlyph(int glyph);
  int MapCodePoint(char32_t codePoint);

  // Of all glyphs asked for, by their new numbers, as fractions of the em with y growing downwards.
  // Only TrueType subsets have them.
  virtual std::map<int, VectorPath> GetGlyphOutlines() const { return {}; }

  // At the stream's position.
  virtual void WriteTo(Stream& stream) const = 0;

  // For documents that hold fonts: a bare CFF table, and an OS/2 table for strict readers.
  bool forDocuments = false;

 protected:
  virtual int AllocateGlyphId(int glyph) const { return glyph; }

  std::shared_ptr<const FontFace> face_;
  std::map<int, int> glyphs_;      // new numbers by those of the face
  std::map<char32_t, int> codes_;  // new numbers
};

// Numbers the glyphs in the order in which they are asked for.
class TrueTypeFontSubsetter : public FontSubsetter {
 public:
  using FontSubsetter::FontSubsetter;
  std::map<int, VectorPath> GetGlyphOutlines() const override;
  void WriteTo(Stream& stream) const override;

 protected:
  int AllocateGlyphId(int) const override { return static_cast<int>(glyphs_.size()); }
};

// Keeps the numbers; glyphs that nobody asked for are empty.
class CffFontSubsetter : public FontSubsetter {
 public:
  using FontSubsetter::FontSubsetter;
  void WriteTo(Stream& stream) const override;
};

// Writes the whole face, as a file of its own if it stands in a collection.
class FullFontSubsetter : public FontSubsetter {
 public:
  using FontSubsetter::FontSubsetter;
  void WriteTo(Stream& stream) const override;
};

}  // namespace korvo::text
