#pragma once

#include "common/text.h"

namespace korvo::text {

// The font "Symbol", in which files write Greek letters and signs of maths by its own codes. Any
// other font has them as well, under theirs.
struct SymbolFont {
  static bool IsNamed(TextView familyName);
  // One for one, from the codes up to U+00FF, or the same from U+F000 on.
  static Text ToUnicode(Text text);
  // A family that stands beside Latin letters as Symbol does.
  static constexpr TextView kSubstitute = u"Times New Roman";
};

}  // namespace korvo::text
