#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "common/text.h"
#include "text/char_to_glyph_map.h"
#include "text/tables/font_file.h"
#include "text/tables/name_table.h"
#include "text/tables/sfnt_tables.h"

namespace korvo::text {

// From the baseline up and down to the edges of a line, and from one baseline to the next. Both
// ascent and descent are positive in ordinary fonts.
struct LineMetrics {
  int ascent = 0, descent = 0, lineSpacing = 0;
  bool operator==(const LineMetrics&) const = default;
};

// One face of a font file, in its design units. SfntFontParser fills it; from then on it is only
// read, by all threads.
class FontFace {
 public:
  // Adds up advances, without kerning; characters that the face lacks count as its default glyph.
  float MeasureString(TextView text, float emSize) const;
  int GetAdvanceWidth(char32_t codePoint) const;
  // Whether the face has a glyph of the character's own, and not only one under another code.
  bool Draws(char32_t codePoint) const { return glyphMap->Holds(codePoint); }
  // The text with each character written as the code point that the font itself keys it by.
  Text ToGlyphString(TextView text) const;

  // Tells faces apart in caches.
  const Text& GetFaceKey() const { return faceKey_; }
  // Absent for a font in memory.
  std::optional<std::string> GetFilePath() const;

  void SetNames(const FontNameStore& names);  // after `style`, which is part of the key

  Text familyName, subfamilyName, fullName, postScriptName;
  std::vector<Text> familyNames;  // in all languages

  int style = kRegular;  // FontStyle bits
  int unitsPerEm = 0;
  LineMetrics winLineMetrics, typoLineMetrics;
  LineMetrics lineMetrics;  // the one of the two that counts
  int eastAsianLeading = 0;
  int strikeoutSize = 0, strikeoutPosition = 0;
  int averageCharWidth = 0;
  UnicodeRange unicodeRanges;
  bool hasCffOutlines = false;
  bool isSymbolFont = false;
  bool isEastAsian = false;
  bool weightAtMost600 = false;
  bool fromCollection = false;

  std::unique_ptr<const CharToGlyphMap> glyphMap;
  std::shared_ptr<const FontFile> fontFile;
  int faceIndex = 0;  // in the file

 private:
  Text faceKey_;
};

}  // namespace korvo::text
