#pragma once

#include <vector>

#include "common/text.h"
#include "text/font_face.h"

namespace korvo::text {

// Which families have the characters that a font lacks, by the characters' scripts.
struct FallbackFontTable {
  // In the order in which they are tried: families with serifs first where the current one has
  // them, too.
  static std::vector<Text> CandidateFamilies(const FontFace& current, char32_t codePoint);
  // Whether it is a well-known family with serifs, whatever its letter case.
  static bool IsPreferredFamily(TextView familyName);
};

}  // namespace korvo::text
