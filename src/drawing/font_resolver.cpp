/*
 * Finds the typeface that text is drawn with, for a whole font, a single character or a family
 * name with a style. Names are looked up among the installed fonts, and the typeface factory opens
 * the face that is found. A step that fails hands on null, which leads to the next name to try,
 * the default family last.
 */
#include "drawing/font_resolver.h"

#include <algorithm>

#include "common/errors.h"
#include "common/string_compare.h"
#include "text/font_family_registry.h"
#include "text/font_system.h"
#include "text/typeface_factory.h"

namespace korvo::drawing {
namespace {

using text::FontSystem;
using text::TypefaceFactory;

struct StyleWord {
  TextView word;
  int style;
};

// Families of other weights and widths are installed under their whole names.
constexpr StyleWord kStyleWords[] = {
    {u"italic", text::kItalic},  {u"oblique", text::kItalic},     {u"bold", text::kBold},
    {u"semibold", text::kBold},  {u"extrabold", text::kBold},     {u"black", text::kBold},
    {u"heavy", text::kBold},     {u"extrablack", text::kBold},    {u"medium", text::kRegular},
    {u"light", text::kRegular},  {u"extralight", text::kRegular}, {u"condensed", text::kRegular},
    {u"narrow", text::kRegular},
};

const StyleWord* FindStyleWord(TextView word) {
  for (const StyleWord& style : kStyleWords) {
    // Whole words are compared, so "semibold" needs an entry of its own beside "bold".
    if (StringCompare::EqualsIgnoreCase(style.word, word)) return &style;
  }
  return nullptr;
}

std::shared_ptr<const raster::Typeface> OpenInstalled(TextView familyName, int style) {
  const auto face = FontSystem::Instance().FindFace(familyName, style);
  return face ? TypefaceFactory::GetTypeface(*face) : nullptr;
}

}  // namespace

std::shared_ptr<const raster::Typeface> FontResolver::GetTypeface(const text::Font& font) {
  auto typeface = TypefaceFactory::GetTypeface(font.Face());
  if (!typeface) typeface = CreateTypeface(font.FamilyName(), font.Style());
  if (!typeface) {
    throw InvalidOperationException("The font '" + ToUtf8(font.FamilyName()) +
                                    "' cannot be drawn, and no other is installed.");
  }
  return typeface;
}

std::shared_ptr<const raster::Typeface> FontResolver::GetTypefaceWith(char32_t codePoint,
                                                                      const text::Font& font) {
  const auto face = FontSystem::Instance().FindFaceWith(codePoint, font.Face());
  auto typeface = face ? TypefaceFactory::GetTypeface(*face) : nullptr;
  // Glyph 0 is the one for missing characters, so a typeface that maps the character to it counts
  // as not found.
  return typeface && typeface->GlyphOf(codePoint) != 0 ? typeface : nullptr;
}

std::shared_ptr<const raster::Typeface> FontResolver::CreateTypeface(TextView familyName,
                                                                     int style) {
  auto typeface = OpenInstalled(familyName, style);
  return typeface ? typeface : OpenInstalled(text::kDefaultFamilyName, style);
}

std::shared_ptr<const raster::Typeface> FontResolver::FromStyledName(TextView familyName,
                                                                     int style) {
  Text family;
  for (size_t start = 0; start < familyName.size();) {
    // For the last word find() returns npos, which min() turns into the end of the name; start
    // then lies past the end and the loop stops.
    const size_t end = std::min(familyName.find(u' ', start), familyName.size());
    const TextView word = familyName.substr(start, end - start);
    start = end + 1;
    if (const StyleWord* found = FindStyleWord(word)) {
      // "Foo Semibold Italic" leaves the family "Foo" and adds bold and italic to the style asked
      // for.
      style |= found->style;
    } else if (!word.empty()) {
      if (!family.empty()) family += u' ';
      family += word;
    }
  }
  // The whole name goes first, since "Foo Light" may be installed as a family of its own.
  auto typeface = OpenInstalled(familyName, style);
  return typeface ? typeface : CreateTypeface(family, style);
}

}  // namespace korvo::drawing
