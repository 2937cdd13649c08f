/*
 * Finds a typeface for a family name that may carry style words, such as "Bold" at its end. The
 * name is split into family words and style flags; the installed fonts are asked for the whole
 * name first, and only then does FontResolver get the shortened one.
 */
#include "extras/text/styled_names.h"

#include <algorithm>

#include "common/string_compare.h"
#include "text/font_resolver.h"
#include "text/font_system.h"
#include "text/typeface_factory.h"

namespace korvo::text {
namespace {

struct StyleWord {
  TextView word;
  int style;
};

// Families of other weights and widths are installed under their whole names.
constexpr StyleWord kStyleWords[] = {
    {u"italic", kItalic},  {u"oblique", kItalic},     {u"bold", kBold},
    {u"semibold", kBold},  {u"extrabold", kBold},     {u"black", kBold},
    {u"heavy", kBold},     {u"extrablack", kBold},    {u"medium", kRegular},
    {u"light", kRegular},  {u"extralight", kRegular}, {u"condensed", kRegular},
    {u"narrow", kRegular},
};

// Compares whole words, so a family name that merely contains "black" keeps it.
const StyleWord* FindStyleWord(TextView word) {
  for (const StyleWord& style : kStyleWords) {
    if (StringCompare::EqualsIgnoreCase(style.word, word)) return &style;
  }
  return nullptr;
}

}  // namespace

std::shared_ptr<const raster::Typeface> TypefaceFromStyledName(TextView familyName, int style) {
  Text family;
  for (size_t start = 0; start < familyName.size();) {
    // Behind the last word find returns npos, which min turns into the size; start then passes the
    // end and the loop stops.
    const size_t end = std::min(familyName.find(u' ', start), familyName.size());
    const TextView word = familyName.substr(start, end - start);
    start = end + 1;
    if (const StyleWord* found = FindStyleWord(word)) {
      // Adds to the caller's flags and never clears one. "Sans Narrow  Bold" leaves the family
      // "Sans" with kBold set, and the doubled space yields an empty word that is dropped.
      style |= found->style;
    } else if (!word.empty()) {
      if (!family.empty()) family += u' ';
      family += word;
    }
  }
  const auto face = FontSystem::Instance().FindFace(familyName, style);
  return face ? TypefaceFactory::GetTypeface(*face) : FontResolver::CreateTypeface(family, style);
}

}  // namespace korvo::text
