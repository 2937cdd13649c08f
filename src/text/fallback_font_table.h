#pragma once

#include <memory>
#include <vector>

#include "common/text.h"
#include "text/font_family_source.h"

namespace korvo::text {

// Finds an installed face for a character that a font lacks, by the character's script.
class FallbackFontTable {
 public:
  // The owner must outlive the table.
  explicit FallbackFontTable(FontFamilySource& owner) : owner_(owner) {}

  // Null where none of the candidates has the character. `current` is the face that lacks it.
  std::shared_ptr<const FontFace> FindFallbackFace(const FontFace& current,
                                                   char32_t codePoint) const;

  // In the order in which they are tried: families with serifs first where the current one has
  // them, too.
  static std::vector<Text> CandidateFamilies(const FontFace& current, char32_t codePoint);
  // Whether it is a well-known family with serifs, whatever its letter case.
  static bool IsPreferredFamily(TextView familyName);

 private:
  FontFamilySource& owner_;
};

}  // namespace korvo::text
